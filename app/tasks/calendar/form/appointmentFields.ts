import { localDay } from '@/core/time/dates.ts'
import { toDate } from '@/core/time/dateTexts.ts'
import { isEndWrong } from '@/entries/repeats/repeatRule.ts'
import { lang } from '@/i18n/lang.ts'
import DateInput from '@/ui/inputs/DateInput.vue'
import DateTimeInput from '@/ui/inputs/DateTimeInput.vue'
import type { Choice, FormEntry, FormField } from '@/ui/forms/formFields.ts'
import { readersHint } from '@/ui/people/useReadersHint.ts'
import type { RecipientsOptions } from '@/ui/search/recipientsSearch.ts'
import type { CalendarRecord } from '@api/tasks/calendar.ts'
import type { Id } from '@api/common.ts'
import { areas } from '@api/house/entryTypes.ts'
import { locationField, newCreaterField, readersField, recipientsField, titleField } from '../../form/commonFields.ts'
import { lateReminder } from '../../form/timeOptions.ts'
import { choiceText } from '../../repeatText.ts'
import { counted, spanChoices, timeSteps } from '../../timeSpans.ts'
import type { AppointmentForm } from './appointmentForm.ts'

export interface FieldContext {
  quorlID: Id
  /** In which it may stand. */
  calendars: CalendarRecord[]
  /** The chosen one. */
  calendar?: CalendarRecord
  /** Only one day of a series is changed. */
  isOneOfMany: boolean
  /** Whoever answered for it has left. */
  needsCreater: boolean
  remindsCreater: string
  usedTags: () => string[] | undefined
  /** Somebody chooses another start, and the form still has the former one. */
  beforeStart: (start: number | null) => void
}

/** Those who take part in the calendar. From her own one somebody may invite whom she likes. */
function guestsOf(calendar: CalendarRecord | undefined, quorlID: Id): RecipientsOptions {
  const everybody = { quorlID, exclusionStates: [areas.calendar.lock] }
  if (!calendar || calendar.subscriptions.all || calendar.personalCalendarForUser) return everybody
  const { user, groups } = calendar.subscriptions
  // Nobody named would mean that nobody is left out.
  return {
    ...everybody,
    users: user.length > 0,
    groups: groups.length > 0,
    restrictUsers: user,
    restrictGroups: groups,
  }
}

const remindOptions = (): Choice[] => [
  { value: 'no', label: lang.t('never', 'tasks') },
  { value: '0', label: lang.t('at start', 'tasks') },
  ...spanChoices(
    timeSteps(
      count => lang.tn('1 minute before start', '%number minutes before start', count, 'calendar', counted(count)),
      count => lang.tn('1 hour before start', '%number hours before start', count, 'calendar', counted(count)),
      count => lang.tn('1 day before start', '%number days before start', count, 'calendar', counted(count)),
    ),
  ),
]

type Times = Pick<AppointmentForm, 'startTime' | 'endTime' | 'allDay' | 'repeat'>

function wrongEnd({ startTime, endTime, allDay }: Times): string | false {
  if (allDay || !startTime || !endTime || endTime > startTime) return false
  return endTime === startTime
    ? lang.t('Start and end time should not be equal!', 'calendar')
    : lang.t('The end is before the start.', 'calendar')
}

/** The last repeat may begin in the evening and last into the next day. */
function wrongRepeat({ startTime, endTime, repeat }: Times): string | false {
  const [end, last] = [toDate(endTime), toDate(repeat.repeatEnd)]
  const isCut = repeat.useRepeats && end && last && localDay(end) > localDay(last) + 1
  return (isCut || isEndWrong(repeat, startTime)) && lang.t('The last day is before the first one.', 'tasks')
}

/** All that the form may ask for, with what is wrong with it. The screen places it. */
export function appointmentFields(values: AppointmentForm, at: FieldContext): FormEntry<AppointmentForm>[] {
  const { quorlID, calendars, calendar } = at
  const when = { type: 'own' as const, component: values.allDay ? DateInput : DateTimeInput, required: true }
  const yesOrNo = (name: FlagName, label: string): FormField<AppointmentForm> => ({ name, type: 'flag', label })
  const remind = (name: RemindName, label: string): FormField<AppointmentForm> => ({
    name,
    type: 'choice',
    label,
    options: remindOptions(),
    // Of a whole day people hear in the morning.
    hint: values.allDay || values.repeat.useRepeats ? undefined : lateReminder(values.startTime, values[name]),
  })
  return [
    titleField(lang.t('Title', 'tasks')),
    {
      name: 'calendarID',
      type: 'choice',
      label: lang.t('Calendar', 'home'),
      required: true,
      options: calendars.map(({ ID, name }) => ({ value: String(ID), label: name })),
    },
    {
      ...when,
      name: 'startTime',
      label: lang.t('Start', 'calendar'),
      settings: {
        withWeekday: true,
        isPlanned: true,
        required: true,
        ...(!values.allDay && { quorlID }),
        'onUpdate:modelValue': at.beforeStart,
      },
      reasons: { DAYID_COLLISION: lang.t('Two appointments of repeat are on the same date.', 'tasks') },
    },
    {
      ...when,
      name: 'endTime',
      label: lang.t('End', 'calendar'),
      // Whose time it is already stands at the start.
      hint: '',
      settings: { withWeekday: true, isPlanned: true, required: true },
      check: () => wrongEnd(values),
    },
    { name: 'allDay', type: 'slot', label: lang.t('All day', 'calendar') },
    !at.isOneOfMany && {
      name: 'repeat',
      type: 'slot',
      label: lang.t('Repeat', 'tasks'),
      inWords: repeat => choiceText(repeat as AppointmentForm['repeat'], values.startTime ?? 0),
      check: () => wrongRepeat(values),
    },
    {
      ...recipientsField(guestsOf(calendar, quorlID), lang.t('People and groups', 'calendar')),
      required: !values.toAll && values.public === false,
      disable: values.toAll,
    },
    yesOrNo('toAll', lang.t('Everybody in the hotel', 'tasks')),
    { name: 'participation', type: 'slot', label: lang.t('Ask them if they are coming', 'calendar') },
    // Nobody else looks into a person's own.
    !calendar?.personalCalendarForUser &&
      !values.toAll &&
      readersField(values.public === false ? readersHint(calendar?.alwaysReading) : undefined),
    remind('remindRecipients', lang.t('Remind participants', 'calendar')),
    remind('remindCreater', at.remindsCreater),
    remind('remindSubscriber', lang.t('Remind observers', 'calendar')),
    locationField(quorlID),
    { name: 'body', type: 'slot', label: lang.t('Anything else?', 'tasks') },
    { name: 'tags', type: 'tags', known: at.usedTags, label: lang.t('Tags', 'tasks') },
    yesOrNo('recipientEdit', lang.t('Participants may make changes', 'calendar')),
    yesOrNo('sendCreateNotification', lang.t('Tell people about it now', 'tasks')),
    at.needsCreater && newCreaterField({ quorlID }),
  ]
}

type FlagName = 'toAll' | 'recipientEdit' | 'sendCreateNotification'
type RemindName = 'remindRecipients' | 'remindCreater' | 'remindSubscriber'
