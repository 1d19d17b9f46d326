import {
  mdiAlertCircleOutline,
  mdiCalendarToday,
  mdiCheck,
  mdiChevronDown,
  mdiChevronLeft,
  mdiChevronRight,
  mdiChevronUp,
  mdiClockOutline,
  mdiClose,
  mdiCloseCircle,
  mdiMenuDown,
  mdiRefresh,
} from '@mdi/js'

/** Quasar refers to the icons in its components by the names of an icon font, which the app doesn't load. */
const icons: Record<string, string> = {
  access_time: mdiClockOutline,
  arrow_drop_down: mdiMenuDown,
  cancel: mdiCloseCircle,
  check: mdiCheck,
  chevron_left: mdiChevronLeft,
  chevron_right: mdiChevronRight,
  clear: mdiClose,
  close: mdiClose,
  done: mdiCheck,
  error: mdiAlertCircleOutline,
  keyboard_arrow_down: mdiChevronDown,
  keyboard_arrow_up: mdiChevronUp,
  refresh: mdiRefresh,
  today: mdiCalendarToday,
}

export function libraryIcon(name: string) {
  const icon = icons[name]
  return icon ? { icon } : undefined
}
