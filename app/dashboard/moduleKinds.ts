/*
 * Maps each module type to its name and options, and derives the heading of a module from them.
 */
import type { DashboardModuleSettings, ModuleType } from '@api/dashboard/records.ts'
import { announcementsKind } from './announcements/announcementsKind.ts'
import { homeKind } from './home/homeKind.ts'
import { appointmentsKind } from './appointments/appointmentsKind.ts'
import { bookmarksKind } from './bookmarks/bookmarksKind.ts'
import { listKind } from './list/listKind.ts'
import type { ModuleKind } from './moduleKind.ts'
import { statisticKind } from './statistic/statisticKind.ts'
import { activityStreamKind } from './stream/activityStreamKind.ts'
import { tipsKind } from './tips/tipsKind.ts'

/**
 * The mapped type ties each key to the kind of the same type, so a missing or swapped entry fails
 * the type check.
 */
const kinds: { [Type in ModuleType]: ModuleKind<Type> } = {
  list: listKind,
  statistics: statisticKind,
  home: homeKind,
  tippUpdate: tipsKind,
  announcements: announcementsKind,
  activityStream: activityStreamKind,
  memorized: bookmarksKind,
  currentAppointments: appointmentsKind,
}

/**
 * The cast gives up that link, so callers must pass a config of the same module type.
 */
export const kindOf = (type: ModuleType) => kinds[type] as unknown as ModuleKind<ModuleType>

export const headingOf = ({ moduleType, config }: DashboardModuleSettings): string =>
  config.title || kindOf(moduleType).heading(config)
