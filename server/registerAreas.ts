import type { Area } from '../api/org/entryTypes.ts'
import { clientRoutes } from './core/requests/client.ts'
import { scheduleKind } from './analytics/reports/scheduleKind.ts'
import { analytics } from './analytics/index.ts'
import { dashboard } from './dashboard/index.ts'
import type { EntryKind } from './entries/entryKind.ts'
import { registerKind } from './entries/entryKinds.ts'
import { tombstoneKind } from './entries/notifications/tombstones.ts'
import { entries } from './entries/index.ts'
import { assetKind } from './operations/assets/assetKind.ts'
import { replanAbsence } from './operations/replanAbsence.ts'
import { operations } from './operations/index.ts'
import { roomStates } from './operations/works/roomStates.ts'
import { workKind } from './operations/works/workKind.ts'
import { postDescriptions, posts } from './posts/index.ts'
import { articleKind } from './posts/handbook/articleKind.ts'
import { momentKind } from './posts/moments/momentKind.ts'
import { postKind } from './posts/postKind.ts'
import { sendWelcome } from './posts/welcome.ts'
import { searchRoutes } from './search/sphinxSearch.ts'
import { calendarKind, calendarVersionKind } from './tasks/calendar/calendarKind.ts'
import { tasks } from './tasks/index.ts'
import { injectRoomStates } from './tasks/reading/rooms.ts'
import { taskKind } from './tasks/taskKind.ts'
import { setPresenceListener } from './account/profile/absencePlan.ts'
import { user } from './account/index.ts'
import { setWelcomeSender } from './account/profile/welcome.ts'

/**
 * Describes how comments, files, notifications and the search access the entries of each area. Null for areas without
 * entries.
 */
const kinds: Record<Area, EntryKind | null> = {
  article: articleKind,
  asset: assetKind,
  calendar: calendarKind,
  guest: taskKind,
  handover: postKind(postDescriptions.handover),
  housekeeping: workKind,
  idea: postKind(postDescriptions.idea),
  moment: momentKind,
  news: postKind(postDescriptions.news),
  ppm: workKind,
  repair: taskKind,
  report: scheduleKind,
  task: taskKind,
  tool: taskKind,
  user: null,
}
for (const kind of Object.values(kinds)) if (kind) registerKind(kind)
registerKind(calendarVersionKind)
registerKind(tombstoneKind)
setWelcomeSender(sendWelcome)
setPresenceListener(replanAbsence)
injectRoomStates(roomStates)

export const routes = [clientRoutes, entries, searchRoutes, user, tasks, posts, operations, analytics, dashboard]
