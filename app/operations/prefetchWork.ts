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

const detailsPath = 'housekeeping/work/details'

/**
 * Serializes the data of a work that may change while its assignee is on the way to the room. If it differs from that
 * of the cached work, the cache is outdated.
 */
function fingerprintOf(work: WorkGroup | WorkDetails): string {
  const { userID, workUnit, since, priority, eta, etd, commentCount } = work
  const labelIDs = labelIDsOf(work).map(Number).toSorted()
  return JSON.stringify([Number(userID), workUnit.roomStatus, since, priority, eta, etd, commentCount, labelIDs])
}

/**
 * Rooms and assets that were prefetched since the start of the app. They are only prefetched once, because no list
 * shows whether they have changed.
 */
const prefetchedUnits = new Set<string>()

/** Prefetches everything that the page of an asset shows. */
async function prefetchAsset(assetID: string) {
  const answer = await prefetchIfStale<AssetAnswer>('assetManagement/detail', { assetID })
  if (!answer?.assets) return
  const { ID, quorlID, assetTypeID } = answer.assets
  await prefetchReadings(ID)
  // The asset can also be opened by scanning one of its tags.
  const subject = { quorlID, objID: ID, objType: 'asset' }
  const tags = await prefetchIfStale<SmartTagsAnswer>('mobileTags/listTagsByObject', subject)
  for (const { typeName: type, code } of tags?.listTags ?? []) await prefetchIfStale('mobileTags/get', { type, code })
  await prefetchLatestWorks(ID)
  if (hasValue(assetTypeID)) await prefetchIfStale(`assetTypes/${assetTypeID}/customFields/`)
  await Promise.all([assetTypes.ready(), assetConfiguration.ready()])
}

export const cachedWork = (workID: string) => ajax(detailsPath).getStored<WorkDetailAnswer>({ workID })

/**
 * Prefetches a work item, so that it opens offline. For the user's own work, this includes the asset, the minibar and
 * the meters.
 */
export async function prefetchWork(listedWork: WorkGroup) {
  const workID = String(listedWork.ID)
  const previousDetails = cachedWork(workID)?.work
  const isCurrent = previousDetails && fingerprintOf(previousDetails) === fingerprintOf(listedWork)
  if (!isCurrent) await prefetch(detailsPath, { workID })

  const { type, objID } = listedWork.workUnit
  const unitID = String(listedWork.workUnit.ID)
  const isOwn = sameId(listedWork.userID, user.get()?.ID)
  if (!isOwn || prefetchedUnits.has(unitID)) return

  if (type === 'asset') await prefetchAsset(String(objID))
  else if (cachedWork(workID)?.hasMinibar) await prefetch('minibar/searchMinibar', { unitID })

  const entries = Object.values(cachedWork(workID)?.work?.works ?? {})
  const quests = entries.flatMap(({ checklist }) => checklist?.quests ?? [])
  for (const meter of metersOf(quests)) await prefetchReadings(meter.ID)
  prefetchedUnits.add(unitID)
}
