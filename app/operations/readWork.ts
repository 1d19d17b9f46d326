import { assetTypes } from '@/core/house/trees.ts'
import { ajax } from '@/core/requests/ajax.ts'
import { user } from '@/core/session/user.ts'
import { sameId } from '@/core/text.ts'
import { keepAhead, readAhead } from '@/entries/readAhead.ts'
import { metersOf } from '@/tasks/checklists/meters.ts'
import { hasValue } from '@api/common.ts'
import type { AssetAnswer, SmartTagsAnswer } from '@api/operations/assets.ts'
import type { WorkDetailAnswer, WorkDetails, WorkGroup } from '@api/operations/works/records.ts'
import { assetConfiguration, keepReadings } from './assets/assets.ts'
import { keepLatestWorks } from './assets/assetWorks.ts'
import { labelIDsOf } from './workTexts.ts'

const details = 'housekeeping/work/details'

/** What changes in a room while its cleaner is on the way. */
const tidingsOf = (work: WorkGroup | WorkDetails) =>
  JSON.stringify([
    Number(work.userID),
    work.workUnit.roomStatus,
    ...[work.since, work.priority, work.eta, work.etd, work.commentCount].map(one => one ?? null),
    labelIDsOf(work).map(Number).toSorted(),
  ])

/** No list tells what changes there: each start of the app looks after it once. */
const known = new Set<string>()

async function readMachine(assetID: string) {
  const asset = (await keepAhead<AssetAnswer>('assetManagement/detail', { assetID }))?.assets
  if (!asset) return
  const { ID, quorlID, assetTypeID } = asset
  await keepReadings(ID)
  const subject = { quorlID, objID: ID, objType: 'asset' }
  const tags = await keepAhead<SmartTagsAnswer>('mobileTags/listTagsByObject', subject)
  for (const { typeName: type, code } of tags?.listTags ?? []) await keepAhead('mobileTags/get', { type, code })
  await keepLatestWorks(ID)
  if (hasValue(assetTypeID)) await keepAhead(`assetTypes/${assetTypeID}/customFields/`)
  await Promise.all([assetTypes.ready(), assetConfiguration.ready()])
}

/** What the device knows of a work. */
export const keptWork = (workID: string) => ajax(details).getStored<WorkDetailAnswer>({ workID })

/** A work can be opened where there is no network, as the list tells it, and what is in one's own rooms, too. */
export async function readWork(one: WorkGroup) {
  const workID = String(one.ID)
  const former = keptWork(workID)?.work
  if (!former || tidingsOf(former) !== tidingsOf(one)) await readAhead(details, { workID })
  const { ID, type, objID } = one.workUnit
  if (known.has(String(ID)) || !sameId(one.userID, user.get()?.ID)) return
  if (type === 'asset') await readMachine(String(objID))
  else if (keptWork(workID)?.hasMinibar) await readAhead('minibar/searchMinibar', { unitID: String(ID) })
  const works = Object.values(keptWork(workID)?.work?.works ?? {})
  const quests = works.flatMap(({ checklist }) => checklist?.quests ?? [])
  for (const meter of metersOf(quests)) await keepReadings(meter.ID)
  known.add(String(ID))
}
