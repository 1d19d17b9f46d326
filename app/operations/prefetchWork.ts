import { assetTypes } from '@/core/org/trees.ts'
import { ajax } from '@/core/requests/ajax.ts'
import { user } from '@/core/session/user.ts'
import { sameId } from '@/core/text.ts'
import { prefetchIfStale, prefetch } from '@/entries/prefetch.ts'
import { metersOf } from '@/tasks/checklists/meters.ts'
import { hasValue } from '@api/common.ts'
import type { AssetAnswer, SmartTagsAnswer } from '@api/operations/assets.ts'
import type { WorkDetailAnswer, WorkDetails, WorkGroup } from '@api/operations/works/records.ts'
import { assetConfiguration, prefetchReadings } from './assets/assets.ts'
import { prefetchLatestWorks } from './assets/assetWorks.ts'
import { labelIDsOf } from './workTexts.ts'

const details = 'housekeeping/work/details'

/**
 * Serializes the data of a work that may change while its assignee is on the way to the room. If it differs from that
 * of the cached work, the cache is outdated.
 */
const fingerprintOf = (work: WorkGroup | WorkDetails) =>
  JSON.stringify([
    Number(work.userID),
    work.workUnit.roomStatus,
    ...[work.since, work.priority, work.eta, work.etd, work.commentCount].map(one => one ?? null),
    labelIDsOf(work).map(Number).toSorted(),
  ])

/**
 * Rooms and assets that were prefetched since the start of the app. They are only prefetched once, because no list
 * shows whether they have changed.
 */
const prefetched = new Set<string>()

async function prefetchAsset(assetID: string) {
  const asset = (await prefetchIfStale<AssetAnswer>('assetManagement/detail', { assetID }))?.assets
  if (!asset) return
  const { ID, quorlID, assetTypeID } = asset
  await prefetchReadings(ID)
  const subject = { quorlID, objID: ID, objType: 'asset' }
  const tags = await prefetchIfStale<SmartTagsAnswer>('mobileTags/listTagsByObject', subject)
  for (const { typeName: type, code } of tags?.listTags ?? []) await prefetchIfStale('mobileTags/get', { type, code })
  await prefetchLatestWorks(ID)
  if (hasValue(assetTypeID)) await prefetchIfStale(`assetTypes/${assetTypeID}/customFields/`)
  await Promise.all([assetTypes.ready(), assetConfiguration.ready()])
}

export const cachedWork = (workID: string) => ajax(details).getStored<WorkDetailAnswer>({ workID })

/**
 * Prefetches a work item, so that it opens offline. For the user's own work, this includes the asset, the minibar and
 * the meters.
 */
export async function prefetchWork(one: WorkGroup) {
  const workID = String(one.ID)
  const cached = cachedWork(workID)?.work
  if (!cached || fingerprintOf(cached) !== fingerprintOf(one)) await prefetch(details, { workID })
  const { ID, type, objID } = one.workUnit
  if (prefetched.has(String(ID)) || !sameId(one.userID, user.get()?.ID)) return
  if (type === 'asset') await prefetchAsset(String(objID))
  else if (cachedWork(workID)?.hasMinibar) await prefetch('minibar/searchMinibar', { unitID: String(ID) })
  const works = Object.values(cachedWork(workID)?.work?.works ?? {})
  const quests = works.flatMap(({ checklist }) => checklist?.quests ?? [])
  for (const meter of metersOf(quests)) await prefetchReadings(meter.ID)
  prefetched.add(String(ID))
}
