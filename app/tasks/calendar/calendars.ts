import { safeColor } from '@/core/colors.ts'
import { membership } from '@/core/people/membership.ts'
import { cachedResource } from '@/core/requests/cachedResource.ts'
import { user } from '@/core/session/user.ts'
import { userSettings } from '@/core/session/userSettings.ts'
import { localStorageCache } from '@/core/store/localStorageCache.ts'
import { sameId } from '@/core/text.ts'
import type { CalendarListAnswer, CalendarRecord } from '@api/tasks/calendar.ts'
import type { Id } from '@api/common.ts'
import { computed, shallowRef } from 'vue'

/** Names may travel as markup writes them. */
const readable = (name: string) => name.replaceAll('&quot;', '"').replaceAll('&amp;', '&')

const list = cachedResource('calendar/calendarList.json', 'calendar', ({ calendar = [] }: CalendarListAnswer) =>
  calendar.map((one): CalendarRecord => ({ ...one, name: readable(one.name) })),
)
const byID = computed(() => new Map(list.value?.map(one => [String(one.ID), one])))

const hiddenKey = 'hiddenCalendars'
const deviceStore = () => localStorageCache(String(user.get()?.ID ?? ''))
/** What was hidden since the app was opened. */
const lastHidden = shallowRef<Id[]>()

const allBut = (shown: Id[]) =>
  calendars.getLoaded().flatMap(({ ID }) => (shown.some(id => sameId(id, ID)) ? [] : [ID]))

/** Nobody has an eye on the days of more hotels than these at once. */
const mostHotels = 8

/** Those that she has hidden on this device, or by her default view. */
const hiddenByHer = computed((): Id[] | undefined => {
  const usual = userSettings.get('calendar').find(view => view.default === 1)?.settings.selectedCalendars
  return lastHidden.value ?? deviceStore().getItem<Id[]>(hiddenKey) ?? (usual ? allBut(usual as Id[]) : undefined)
})
function ofManyHotels(): Id[] {
  const [own, ...others] = membership.getSortedQuorls()
  return own && others.length >= mostHotels ? allBut(calendars.getCalendarsForQuorl(own.ID).map(({ ID }) => ID)) : []
}
const hidden = computed(() => new Set((hiddenByHer.value ?? ofManyHotels()).map(String)))

function hide(IDs: Id[]) {
  lastHidden.value = IDs
  deviceStore().setItem(hiddenKey, IDs, true)
}

const mayWriteIn = ({ isActive, currentUserRights: { edit, editSelf } }: CalendarRecord) =>
  isActive && (edit || editSelf)

/** The calendars that the person sees. Whoever asks while drawing is drawn again when more is known. */
export const calendars = {
  getLoaded: (): CalendarRecord[] => list.value ?? [],
  getCalendar: (ID: Id | undefined) => byID.value.get(String(ID)),
  getCalendarsForQuorl: (quorlID: Id) => calendars.getLoaded().filter(one => sameId(one.quorlID, quorlID)),
  /** Those of one quorl in which she may write appointments. */
  getWritable: (quorlID: Id) => calendars.getCalendarsForQuorl(quorlID).filter(mayWriteIn),
  getCalendarName: (ID: Id) => calendars.getCalendar(ID)?.name ?? '',
  getCalendarColor: (ID: Id) => safeColor(calendars.getCalendar(ID)?.color) ?? '#ffffff',

  /** Whether she wants to see its appointments on this device. What she is asked to is hidden by nobody but her. */
  isVisible: (ID: Id, isAsked = false) => !hidden.value.has(String(ID)) || (isAsked && !hiddenByHer.value),
  getShown: () => calendars.getLoaded().flatMap(({ ID }) => (calendars.isVisible(ID) ? [ID] : [])),
  /** Hides all others; without a list it shows every one. */
  showOnly: (shown?: Id[]) => hide(shown ? allBut(shown) : []),

  ready: list.ready,
}
