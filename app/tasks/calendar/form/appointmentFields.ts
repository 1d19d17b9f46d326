import { dateToDay } from '@/core/time/dates.ts'
import { toDate } from '@/core/time/dateTexts.ts'
import { isEndInvalid } from '@/entries/repeats/repeatRule.ts'
import { lang } from '@/i18n/lang.ts'
import DateInput from '@/ui/inputs/DateInput.vue'
import DateTimeInput from '@/ui/inputs/DateTimeInput.vue'
import type { FieldOption, FormEntry, FormField } from '@/ui/forms/formFields.ts'
import { readersHint } from '@/ui/people/useReadersHint.ts'
import type { RecipientsOptions } from '@/ui/search/recipientsSearch.ts'
import type { CalendarRecord } from '@api/tasks/calendar.ts'
import type { Id } from '@api/common.ts'
import { areas } from '@api/org/entryTypes.ts'
import { locationField, newCreaterField, readersField, recipientsField, titleField } from '../../form/commonFields.ts'
import { lateReminderWarning } from '../../form/timeOptions.ts'
import { repeatChoiceText } from '../../repeatText.ts'
import { counted, spanChoices, timeSteps } from '../../timeSpans.ts'
import type { AppointmentForm } from './appointmentForm.ts'

export interface FieldContext {
  quorlID: Id
  /** Calendars that can be selected. */
  calendars: CalendarRecord[]
  /** The selected calendar. */
  calendar?: CalendarRecord
  /** Whether only one occurrence of a series is edited. */
  isSingleOccurrence: boolean
  /** Whether the responsible person has left, so that another one has to be selected. */
  needsNewAuthor: boolean
  authorReminderLabel: string
  usedTags: () => string[] | undefined
  /** Called with the new start while the form still has the previous one. */
  onStartChange: (start: number | null) => void
}

/**
 * Returns which users and groups can be invited: only subscribers of the calendar, but everybody if it is a personal
 * one.
 */
function participantOptions(calendar: CalendarRecord | undefined, quorlID: Id): RecipientsOptions {
  const everybody = { quorlID, exclusionStates: [areas.calendar.lock] }
  if (!calendar || calendar.subscriptions.all || calendar.personalCalendarForUser) return everybody
  const { user, groups } = calendar.subscriptions
  // If the calendar has no subscribed users or groups, none of them can be selected. An empty list alone would mean no
  // restriction.
  return {
    ...everybody,
    users: user.length > 0,
    groups: groups.length > 0,
    restrictUsers: user,
    restrictGroups: groups,
  }
}

const remindOptions = (): FieldOption[] => [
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

function endError({ startTime, endTime, allDay }: Times): string | false {
  if (allDay || !startTime || !endTime || endTime > startTime) return false
  return endTime === startTime
    ? lang.t('Start and end time should not be equal!', 'calendar')
    : lang.t('The end can’t be before the start.', 'calendar')
}

/** Returns an error text if a series ends too early. Its last occurrence may still end on the day after that. */
function repeatError({ startTime, endTime, repeat }: Times): string | false {
  const end = toDate(endTime)
  const endOfSeries = toDate(repeat.repeatEnd)
  const isFirstCutOff = repeat.useRepeats && end && endOfSeries && dateToDay(end) > dateToDay(endOfSeries) + 1
  if (!isFirstCutOff && !isEndInvalid(repeat, startTime)) return false
  return lang.t('The last day can’t be before the first one.', 'tasks')
}

const flagField = (name: FlagName, label: string): FormField<AppointmentForm> => ({ name, type: 'flag', label })

function reminderField(name: RemindName, label: string, values: AppointmentForm): FormField<AppointmentForm> {
  // All-day appointments get no warning, since their reminders are sent in the morning.
  const canBeLate = !values.allDay && !values.repeat.useRepeats
  return {
    name,
    type: 'choice',
    label,
    options: remindOptions(),
    hint: canBeLate ? lateReminderWarning(values.startTime, values[name]) : undefined,
  }
}

/** Returns all fields of the appointment form, with their validation. The page arranges them. */
export function appointmentFields(values: AppointmentForm, context: FieldContext): FormEntry<AppointmentForm>[] {
  const { quorlID, calendars, calendar } = context
  const dateField = { type: 'own' as const, component: values.allDay ? DateInput : DateTimeInput, required: true }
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
      ...dateField,
      name: 'startTime',
      label: lang.t('Start', 'calendar'),
      settings: {
        withWeekday: true,
        isPlanned: true,
        required: true,
        ...(!values.allDay && { quorlID }),
        'onUpdate:modelValue': context.onStartChange,
      },
      reasons: { DAYID_COLLISION: lang.t('Two appointments of repeat are on the same date.', 'tasks') },
    },
    {
      ...dateField,
      name: 'endTime',
      label: lang.t('End', 'calendar'),
      // No hint with the time zone: the field for the start already shows it.
      hint: '',
      settings: { withWeekday: true, isPlanned: true, required: true },
      check: () => endError(values),
    },
    { name: 'allDay', type: 'slot', label: lang.t('All day', 'calendar') },
    !context.isSingleOccurrence && {
      name: 'repeat',
      type: 'slot',
      label: lang.t('Repeat', 'tasks'),
      inWords: repeat => repeatChoiceText(repeat as AppointmentForm['repeat'], values.startTime ?? 0),
      check: () => repeatError(values),
    },
    {
      ...recipientsField(participantOptions(calendar, quorlID), lang.t('People and groups', 'calendar')),
      required: !values.toAll && values.public === false,
      disable: values.toAll,
    },
    flagField('toAll', lang.t('Everybody in the hotel', 'tasks')),
    { name: 'participation', type: 'slot', label: lang.t('Ask if they’re coming', 'calendar') },
    // Personal calendars need no field for the readers, since nobody else can read them.
    !calendar?.personalCalendarForUser &&
      !values.toAll &&
      readersField(values.public === false ? readersHint(calendar?.alwaysReading) : undefined),
    reminderField('remindRecipients', lang.t('Remind participants', 'calendar'), values),
    reminderField('remindCreater', context.authorReminderLabel, values),
    reminderField('remindSubscriber', lang.t('Remind observers', 'calendar'), values),
    locationField(quorlID),
    { name: 'body', type: 'slot', label: lang.t('Anything else?', 'tasks') },
    { name: 'tags', type: 'tags', known: context.usedTags, label: lang.t('Tags', 'tasks') },
    flagField('recipientEdit', lang.t('Participants can make changes', 'calendar')),
    flagField('sendCreateNotification', lang.t('Notify people now', 'tasks')),
    context.needsNewAuthor && newCreaterField({ quorlID }),
  ]
}

type FlagName = 'toAll' | 'recipientEdit' | 'sendCreateNotification'
type RemindName = 'remindRecipients' | 'remindCreater' | 'remindSubscriber'
