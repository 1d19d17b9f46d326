import { safeColor } from '@/core/colors.ts'
import { membership } from '@/core/people/membership.ts'
import { cachedResource } from '@/core/requests/cachedResource.ts'
import { user } from '@/core/session/user.ts'
import { userSettings } from '@/core/session/userSettings.ts'
import { localStorageCache } from '@/core/store/localStorageCache.ts'
import { includesId, sameId } from '@/core/text.ts'
import type { CalendarListAnswer, CalendarRecord } from '@api/tasks/calendar.ts'
import type { Id } from '@api/common.ts'
import { computed, shallowRef } from 'vue'

/** The server sends the names of calendars with HTML entities. */
const decodeEntities = (name: string) => name.replaceAll('&quot;', '"').replaceAll('&amp;', '&')

const list = cachedResource('calendar/calendarList.json', 'calendar', ({ calendar = [] }: CalendarListAnswer) =>
  calendar.map((record): CalendarRecord => ({ ...record, name: decodeEntities(record.name) })),
)
const byID = computed(() => new Map(list.value?.map(record => [String(record.ID), record])))

const hiddenKey = 'hiddenCalendars'
const deviceStore = () => localStorageCache(String(user.get()?.ID ?? ''))
/** IDs of the calendars that the user has hidden since the app was opened. */
const hiddenInSession = shallowRef<Id[]>()

/** Returns the IDs of all calendars except these. */
function allExcept(shownIDs: Id[]): Id[] {
  const isShown = (calendar: CalendarRecord) => includesId(shownIDs, calendar.ID)
  const hiddenCalendars = calendars.getLoaded().filter(calendar => !isShown(calendar))
  return hiddenCalendars.map(({ ID }) => ID)
}

/** With at least this many other hotels, only the calendars of the user's own hotel are visible by default. */
const manyHotels = 8

/**
 * Calendars that the user has hidden on this device, or else by their default view. The last selection wins, since the
 * user would miss appointments if a calendar that they have shown again were hidden after each restart of the app.
 */
const hiddenByUser = computed((): Id[] | undefined => {
  const defaultView = userSettings.get('calendar').find(view => view.default === 1)
  const hiddenOnDevice = hiddenInSession.value ?? deviceStore().getItem<Id[]>(hiddenKey)
  if (hiddenOnDevice) return hiddenOnDevice
  const selectedCalendars = defaultView?.settings.selectedCalendars as Id[] | undefined
  return selectedCalendars ? allExcept(selectedCalendars) : undefined
})
function hiddenByDefault(): Id[] {
  const [ownQuorl, ...otherQuorls] = membership.getSortedQuorls()
  if (!ownQuorl || otherQuorls.length < manyHotels) return []
  const ownCalendars = calendars.getCalendarsForQuorl(ownQuorl.ID)
  return allExcept(ownCalendars.map(({ ID }) => ID))
}
const hidden = computed(() => new Set((hiddenByUser.value ?? hiddenByDefault()).map(String)))

function hide(IDs: Id[]) {
  hiddenInSession.value = IDs
  deviceStore().setProtectedItem(hiddenKey, IDs)
}

const canWriteIn = ({ isActive, currentUserRights: { edit, editSelf } }: CalendarRecord) =>
  isActive && (edit || editSelf)

/** The calendars that the user can see. Reactive when read during rendering. */
export const calendars = {
  getLoaded: (): CalendarRecord[] => list.value ?? [],
  getCalendar: (ID: Id | undefined) => byID.value.get(String(ID)),
  getCalendarsForQuorl: (quorlID: Id) => calendars.getLoaded().filter(record => sameId(record.quorlID, quorlID)),
  /** Returns the calendars of a quorl in which the user may create appointments. */
  getWritable: (quorlID: Id) => calendars.getCalendarsForQuorl(quorlID).filter(canWriteIn),
  getCalendarName: (ID: Id) => calendars.getCalendar(ID)?.name ?? '',
  getCalendarColor: (ID: Id) => safeColor(calendars.getCalendar(ID)?.color) ?? '#ffffff',

  /**
   * Whether appointments of a calendar are shown on this device. Invitations are hidden only if the user has hidden the
   * calendar, not by the default for many hotels.
   */
  isVisible: (ID: Id, isInvited = false) => !hidden.value.has(String(ID)) || (isInvited && !hiddenByUser.value),
  /** Returns the IDs of the calendars that are shown on this device. */
  getShown: () =>
    calendars
      .getLoaded()
      .map(({ ID }) => ID)
      .filter(ID => calendars.isVisible(ID)),
  /** Shows only these calendars. Without a list, shows all calendars. */
  showOnly: (shown?: Id[]) => hide(shown ? allExcept(shown) : []),

  ready: list.ready,
}
