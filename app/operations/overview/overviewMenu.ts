import type { MoreItem } from '@/ui/MoreMenu.vue'
import type { Id } from '@api/common.ts'
import type { Day } from '@api/time/days.ts'
import type { Flavour } from '@api/operations/works/rooms.ts'
import type { Routine } from '@api/operations/works/settings.ts'
import { mdiChartTimeline, mdiFormatListBulleted, mdiViewGridOutline } from '@mdi/js'
import { labelsMenu } from '../labels/labelsMenu.ts'
import { minibarsMenu } from '../minibar/minibarMenu.ts'
import { documentsMenu } from '../documents/workDocuments.ts'
import type { OperationsConfig } from '../qvFinishSetup.ts'
import { tagsMenu } from '../tagsMenu.ts'
import type { OverviewType, OverviewTypeEntry } from './overviewTypes.ts'

/** The data on which the menu of an overview depends. */
export interface OverviewMenuContext {
  flavour: Flavour
  quorlID: Id
  day: Day
  config: OperationsConfig
  /** The selected group of daily steps, and its routines. */
  group: string
  routines: Routine[]
  /** Users who have work on this day. */
  userIDs: Id[]
}

interface Views {
  /** Views without a tab, which are opened from the menu. */
  types: OverviewTypeEntry[]
  chosen: OverviewType
  show(type: OverviewType): unknown
}

const icons: Partial<Record<OverviewType, string>> = { room: mdiFormatListBulleted, timeline: mdiChartTimeline }

/** Menu items for reports and settings, which only managers have. They follow the views. */
const extraItems: ((context: OverviewMenuContext) => MoreItem[])[] = [documentsMenu, labelsMenu, minibarsMenu, tagsMenu]

export const overviewMenu = (context: OverviewMenuContext, { types, chosen, show }: Views): MoreItem[] => [
  ...types.map(({ key, name }) => ({
    text: name,
    icon: icons[key] ?? mdiViewGridOutline,
    chosen: key === chosen,
    run: () => show(key),
  })),
  ...extraItems.flatMap(itemsFor => itemsFor(context)),
]
