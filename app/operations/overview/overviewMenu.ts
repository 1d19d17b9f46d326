import type { MoreItem } from '@/ui/MoreMenu.vue'
import type { Id } from '@api/common.ts'
import type { Day } from '@api/time/days.ts'
import type { Flavour } from '@api/operations/works/rooms.ts'
import type { Routine } from '@api/operations/works/settings.ts'
import { mdiChartTimeline, mdiFormatListBulleted, mdiViewGridOutline } from '@mdi/js'
import { labelsMenu } from '../labels/labelsMenu.ts'
import { minibarsMenu } from '../minibar/minibarMenu.ts'
import { papersMenu } from '../paper/worksPaper.ts'
import type { House } from '../qvFinishSetup.ts'
import { tagsMenu } from '../tagsMenu.ts'
import type { OverviewType, OverviewTypeEntry } from './overviewTypes.ts'

/** What the entries behind the three dots know of the overview on which they are opened. */
export interface OverviewPlace {
  flavour: Flavour
  quorlID: Id
  day: Day
  house: House
  /** The shown daily step group, and its routines. */
  group: string
  routines: Routine[]
  /** Those who have works on this day. */
  userIDs: Id[]
}

interface Views {
  /** Those that no tab leads to. */
  types: OverviewTypeEntry[]
  chosen: OverviewType
  show(type: OverviewType): unknown
}

const icons: Partial<Record<OverviewType, string>> = { room: mdiFormatListBulleted, timeline: mdiChartTimeline }

/** Reports and settings that a supervisor reaches from her day, below its other views. */
const others: ((place: OverviewPlace) => MoreItem[])[] = [papersMenu, labelsMenu, minibarsMenu, tagsMenu]

export const overviewMenu = (place: OverviewPlace, { types, chosen, show }: Views): MoreItem[] => [
  ...types.map(({ key, name }) => ({
    text: name,
    icon: icons[key] ?? mdiViewGridOutline,
    chosen: key === chosen,
    run: () => show(key),
  })),
  ...others.flatMap(itemsFor => itemsFor(place)),
]
