import { currentGlobals, quorlGlobals } from '@/core/org/quorlGlobals.ts'
import { quorls, type QuorlRecord } from '@/core/org/quorls.ts'
import { rights } from '@/core/org/rights.ts'
import { cachedResource } from '@/core/requests/cachedResource.ts'
import { lang } from '@/i18n/lang.ts'
import { user } from '@/core/session/user.ts'
import { sameId } from '@/core/text.ts'
import type { Id } from '@api/common.ts'
import { permittedTools } from '@api/analytics/analysableTools.ts'
import type {
  AnalysableQuorl,
  AnalysableQuorls,
  AnalyticsArea,
  AnalyticsAreas,
  AnalyticsTool,
  ForeignTool,
} from '@api/analytics/statistics.ts'
import { shallowRef } from 'vue'

const members = cachedResource(
  'admin/connectedQuorls/getMembers',
  'figures',
  (answer: AnalysableQuorls) => answer.members,
)
const clusters = cachedResource('analytics/areas.json', 'figures', (answer: AnalyticsAreas) => answer.areas)

/** Returns 1 for the current hotel and 0 for others, for sorting. */
const isCurrentHotel = ({ ID }: AnalysableQuorl) => Number(sameId(ID, currentGlobals.value?.ID))

/** The tools whose metrics the user can see by their own permissions, not through a cluster. Needs no request. */
const toolsByOwnRights = (quorl: QuorlRecord) =>
  permittedTools(quorl, quorl.users[user.get()?.ID ?? '']?.states ?? [], rights.of(quorl.ID))
const hasOwnAccess = () => quorls.getArray().some(quorl => toolsByOwnRights(quorl).length)

/**
 * Whether hotels, clusters and permissions are all loaded. With only some of them, the default filters would differ.
 */
const isLoaded = shallowRef(false)

async function ready(clusterIDs: Id[] = []) {
  const includesAll = (known: AnalyticsArea[]) =>
    clusterIDs.every(clusterID => known.some(({ ID }) => sameId(ID, clusterID)))
  await Promise.all([members.ready(), clusters.readyWith(includesAll), rights.ready(), quorlGlobals.ready()])
  isLoaded.value = true
}

/**
 * The hotels, clusters and tools whose metrics the user can see. Reactive: components render again when it has loaded.
 */
export const analyticsAccess = {
  /**
   * Resolves when the hotels, clusters and permissions are loaded, or rejects. Loads the clusters again if the cached
   * ones don't include all of `clusterIDs`.
   */
  ready,
  refresh: () => Promise.all([members.refresh(), clusters.refresh()]),

  /**
   * Returns the hotels where the user can see the metrics of `tool`, or of any tool if it is omitted. The current hotel
   * comes first, the others are sorted by name.
   */
  hotels(tool?: AnalyticsTool): AnalysableQuorl[] {
    if (!isLoaded.value) {
      void ready().catch(() => undefined)
      return []
    }
    const hotels = (members.value ?? []).filter(({ tools }) => !tool || tools.includes(tool))
    return hotels.toSorted((a, b) => isCurrentHotel(b) - isCurrentHotel(a) || lang.compare(a.name, b.name))
  },
  hotel: (quorlID: Id) => analyticsAccess.hotels().find(({ ID }) => sameId(ID, quorlID)),
  /** Finds a custom tool by its key, in the given hotel or, without `quorlID`, in any. */
  ownTool(key: string, quorlID?: Id): ForeignTool | undefined {
    const tool = quorls.getTmToolByKey(key, quorlID)
    if (tool) return tool
    // The user may not be a member of the hotel that has the tool.
    const hotels = quorlID ? [analyticsAccess.hotel(quorlID)] : analyticsAccess.hotels()
    const foreignTools = hotels.flatMap(hotel => hotel?.tmTools ?? [])
    return foreignTools.find(foreignTool => foreignTool.key === key)
  },
  /** Whether the default hotel for this tool is known yet. */
  isDefaultHotelKnown(tool: AnalyticsTool): boolean {
    const currentHotel = quorls.get()?.[currentGlobals.value?.ID ?? '']
    if (currentHotel && toolsByOwnRights(currentHotel).includes(tool)) return true
    return analyticsAccess.hotels(tool).length > 0
  },
  /** The tools whose metrics the user can see in at least one hotel. */
  tools: (): AnalyticsTool[] => [...new Set(analyticsAccess.hotels().flatMap(({ tools }) => tools))],
  /**
   * Returns the clusters, reduced to the hotels where the user can see the metrics of `tool`, or of any tool if it is
   * omitted.
   */
  clusters(tool?: AnalyticsTool): AnalyticsArea[] {
    const accessibleIDs = new Set(analyticsAccess.hotels(tool).map(({ ID }) => String(ID)))
    const reducedClusters = (clusters.value ?? []).map(cluster => ({
      ...cluster,
      quorls: cluster.quorls.filter(({ ID }) => accessibleIDs.has(String(ID))),
    }))
    return reducedClusters.filter(cluster => cluster.quorls.length)
  },
  /** Finds a cluster by its ID. Unlike `clusters()`, it keeps all hotels of the cluster. */
  cluster: (areaID: Id) => clusters.value?.find(({ ID }) => sameId(ID, areaID)),
  /** The hotels that the user may add to clusters: those where they have the permission for analytics themselves. */
  manageableHotels: () => analyticsAccess.hotels().filter(({ ID }) => rights.hasAccess(ID, 'analytics', 'read')),
  /** Whether the user can see any metrics. Asks the server only if that depends on clusters. */
  hasSome: () => hasOwnAccess() || Boolean(members.value?.length),
}
