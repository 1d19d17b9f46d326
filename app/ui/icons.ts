import { entryType } from '@/core/org/entryTypes.ts'
import type { EntryTypeName } from '@api/org/entryTypes.ts'
import {
  mdiAccountGroupOutline,
  mdiBellOutline,
  mdiCameraOutline,
  mdiChartBoxOutline,
  mdiWalk,
  mdiWashingMachine,
  mdiBookmarkOutline,
  mdiBookOpenOutline,
  mdiBullhornVariantOutline,
  mdiCalendarMonthOutline,
  mdiClipboardCheckOutline,
  mdiCogOutline,
  mdiEyeOutline,
  mdiFileClockOutline,
  mdiFileOutline,
  mdiFormatListChecks,
  mdiHomeOutline,
  mdiLightbulbOutline,
  mdiLogout,
  mdiMessageAlertOutline,
  mdiRoomServiceOutline,
  mdiSprayBottle,
  mdiSwapHorizontal,
  mdiToolboxOutline,
  mdiViewDashboardOutline,
  mdiWrenchClockOutline,
  mdiWrenchOutline,
} from '@mdi/js'

const typeIcons: Record<EntryTypeName, string> = {
  handover: mdiSwapHorizontal,
  news: mdiBullhornVariantOutline,
  idea: mdiLightbulbOutline,
  article: mdiBookOpenOutline,
  category: mdiBookOpenOutline,
  task: mdiFormatListChecks,
  walk: mdiWalk,
  inspection: mdiClipboardCheckOutline,
  repair: mdiWrenchOutline,
  guest: mdiRoomServiceOutline,
  calendar: mdiCalendarMonthOutline,
  appointment: mdiCalendarMonthOutline,
  housekeeping: mdiSprayBottle,
  work: mdiSprayBottle,
  workLabel: mdiSprayBottle,
  asset: mdiWashingMachine,
  ppm: mdiWrenchClockOutline,
  moment: mdiCameraOutline,
  report: mdiFileClockOutline,
  user: mdiAccountGroupOutline,
}

/** Icons of entry types and menu entries, by name. Custom tools of a hotel may use any of these names, or none. */
const icons: Record<string, string> = {
  ...typeIcons,
  home: mdiHomeOutline,
  dashboard: mdiViewDashboardOutline,
  analytics: mdiChartBoxOutline,
  memorized: mdiEyeOutline,
  favored: mdiBookmarkOutline,
  drafts: mdiFileOutline,
  activity: mdiBellOutline,
  settings: mdiCogOutline,
  feedback: mdiMessageAlertOutline,
  exit: mdiLogout,
}

/** Returns an icon by its key, or by any name of an entry type. */
export const getIcon = (key = ''): string => icons[key] ?? icons[entryType(key)?.icon ?? ''] ?? mdiToolboxOutline
