import { currentGlobals, quorlGlobals } from '@/core/house/quorlGlobals.ts'
import { quorls, type QuorlRecord } from '@/core/house/quorls.ts'
import { rights } from '@/core/house/rights.ts'
import { cachedResource } from '@/core/requests/cachedResource.ts'
import { lang } from '@/i18n/lang.ts'
import { user } from '@/core/session/user.ts'
import { sameId } from '@/core/text.ts'
import type { Id } from '@api/common.ts'
import { toolsByRight } from '@api/analytics/openTools.ts'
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

const isRunning = ({ ID }: AnalysableQuorl) => Number(sameId(ID, currentGlobals.value?.ID))

/** Whose figures a right of her own opens in this quorl, without anybody's cluster; that is known without asking. */
const ownTools = (quorl: QuorlRecord) =>
  toolsByRight(quorl, quorl.users[user.get()?.ID ?? '']?.states ?? [], rights.of(quorl.ID))
const hasOwn = () => quorls.getArray().some(quorl => ownTools(quorl).length)

/** Half of it would lead to another choice than all of it. */
const isKnown = shallowRef(false)

async function ready() {
  await Promise.all([members.ready(), clusters.ready(), rights.ready(), quorlGlobals.ready()])
  isKnown.value = true
}

/** What the person may analyse. Whoever asks while drawing is drawn again when it is known. */
export const figures = {
  /** Settles when hotels and clusters are known, and what is her own; or fails. */
  ready,
  /** Reads them again. */
  refresh: () => Promise.all([members.refresh(), clusters.refresh()]),

  /** The hotels whose figures of this tool are open to her, or of any: the running one first, the others by name. */
  hotels(tool?: AnalyticsTool): AnalysableQuorl[] {
    if (!isKnown.value) {
      void ready().catch(() => undefined)
      return []
    }
    return (members.value ?? [])
      .filter(({ tools }) => !tool || tools.includes(tool))
      .toSorted((a, b) => isRunning(b) - isRunning(a) || lang.compare(a.name, b.name))
  },
  /** What is known of one of them. */
  hotel: (quorlID: Id) => figures.hotels().find(({ ID }) => sameId(ID, quorlID)),
  /** A tool that hotels define for themselves, as this one or any has it. */
  ownTool: (key: string, quorlID?: Id): ForeignTool | undefined =>
    quorls.getTmToolByKey(key, quorlID) ||
    (quorlID ? [figures.hotel(quorlID)] : figures.hotels())
      .flatMap(hotel => hotel?.tmTools ?? [])
      .find(tool => tool.key === key),
  /** Whether it is clear by now in which hotel one sees figures of this tool first. */
  areClear(tool: AnalyticsTool): boolean {
    const running = quorls.get()?.[currentGlobals.value?.ID ?? '']
    return Boolean(running && ownTools(running).includes(tool)) || figures.hotels(tool).length > 0
  },
  /** Those of which she may see the figures of some hotel. */
  tools: (): AnalyticsTool[] => [...new Set(figures.hotels().flatMap(({ tools }) => tools))],
  /** The clusters, each with those of its hotels whose figures of this tool, or of any, are open to her. */
  areas(tool?: AnalyticsTool): AnalyticsArea[] {
    const open = new Set(figures.hotels(tool).map(({ ID }) => String(ID)))
    return (clusters.value ?? [])
      .map(area => ({ ...area, quorls: area.quorls.filter(({ ID }) => open.has(String(ID))) }))
      .filter(area => area.quorls.length)
  },
  /** One of them with all that is known of it. */
  cluster: (areaID: Id) => clusters.value?.find(({ ID }) => sameId(ID, areaID)),
  /** The hotels that she may put into clusters: those whose figures are all open to her by a right of her own. */
  managed: () => figures.hotels().filter(({ ID }) => rights.hasAccess(ID, 'analytics', 'read')),
  /** Whether there are any. The server is asked only where a cluster would have to tell. */
  hasSome: () => hasOwn() || Boolean(members.value?.length),
}
