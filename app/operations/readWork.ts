import { assetTypes } from '@/core/house/trees.ts'
import { ajax } from '@/core/requests/ajax.ts'
import { user } from '@/core/session/user.ts'
import { sameId } from '@/core/text.ts'
import { readAhead } from '@/entries/readAhead.ts'
import { prepareMeters } from '@/tasks/checklists/meters.ts'
import { hasValue } from '@api/common.ts'
import type { AssetAnswer, SmartTagsAnswer } from '@api/operations/assets.ts'
import type { WorkDetailAnswer, WorkDetails, WorkGroup } from '@api/operations/works/records.ts'
import { assetConfiguration, keepReadings } from './assets/assets.ts'
import { latestWorks } from './assets/assetWorks.ts'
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

/** No list tells what changes there: each start of the app reads it once. */
const known = new Set<string>()

async function readMachine(assetID: string) {
  const path = 'assetManagement/detail'
  await readAhead(path, { assetID })
  const asset = ajax(path).getStored<AssetAnswer>({ assetID })?.assets
  await keepReadings(assetID)
  if (!asset) return
  const { ID, quorlID, assetTypeID } = asset
  const tags = 'mobileTags/listTagsByObject'
  const subject = { quorlID, objID: ID, objType: 'asset' }
  await readAhead(tags, subject)
  for (const { typeName, code } of ajax(tags).getStored<SmartTagsAnswer>(subject)?.listTags ?? []) {
    await readAhead('mobileTags/get', { type: typeName, code })
  }
  await latestWorks(ID)
  if (hasValue(assetTypeID)) await readAhead(`assetTypes/${assetTypeID}/customFields/`)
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
  prepareMeters(works.flatMap(({ checklist }) => checklist?.quests ?? []))
  known.add(String(ID))
}
