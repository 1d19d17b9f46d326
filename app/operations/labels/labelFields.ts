import { lang } from '@/i18n/lang.ts'
import { isAmiss, type Choice, type FormEntry, type FormField } from '@/ui/forms/formFields.ts'
import { cleansNever, type HousekeepingLabel } from '@api/operations/works/labels.ts'
import type { SettingGroup } from '@api/operations/works/settings.ts'
import { markRaw } from 'vue'
import { knowsGuests } from '../flavours.ts'
import type { House } from '../qvFinishSetup.ts'
import ColorInput from './ColorInput.vue'
import {
  caseOf,
  casesIn,
  creditBounds,
  hasLostRooms,
  minutesOf,
  optionsOf,
  type LabelPlace,
  type LabelValues,
} from './labelValues.ts'
import PriorityInput from './PriorityInput.vue'
import { mainSetting, vacantDays } from './ruleTexts.ts'

export interface LabelContext {
  place: LabelPlace
  house: House
  settingGroups: SettingGroup[]
  /** All of the quorl, for those that name others. */
  labels: HousekeepingLabel[]
}

type Field = FormField<LabelValues>

const spans = [1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 14, 30, 45, 60]
const asChoices = (labels: HousekeepingLabel[]): Choice<number>[] =>
  labels.map(({ ID, name }) => ({ value: Number(ID), label: name }))
const isOfPms = ({ createrType }: Partial<HousekeepingLabel>) => createrType === 'apiCustomer'

/** Two times of a day. Midnight stands for no time. */
function period(
  values: LabelValues,
  start: 'etaStart' | 'etdStart',
  end: 'etaEnd' | 'etdEnd',
  words: string[],
): Field[] {
  const isMissing = (time: number | null) =>
    !minutesOf(time) && lang.t('Please choose a time later than 00:00.', 'housekeeping')
  const isEarly = (time: number | null) =>
    minutesOf(time)! < minutesOf(values[start])! && lang.t('The end is before the start.', 'housekeeping')
  return [
    { name: start, type: 'time', label: words[0]!, required: true, check: isMissing },
    { name: end, type: 'time', label: words[1]!, required: true, check: time => isMissing(time) || isEarly(time) },
  ]
}

function intervalFields(values: LabelValues, labels: HousekeepingLabel[]): Field[] {
  const ofPms = labels.filter(isOfPms)
  const forNobody = lang.t('Please select at least one PMS attribute for which Green Option applies!', 'housekeeping')
  return [
    {
      name: 'intervalApplyType',
      type: 'slot',
      label: lang.t('When rooms are cleaned', 'housekeeping'),
      check: () =>
        cleansNever(optionsOf(values, { role: 'interval' })) &&
        lang.t('Please leave at least one weekday on which rooms are cleaned.', 'housekeeping'),
    },
    {
      name: 'isGreenOption',
      type: 'flag',
      label: lang.t('Green option: only for guests who have chosen it', 'housekeeping'),
    },
    ...(values.isGreenOption
      ? [
          {
            name: 'activePMSLabels',
            type: 'choices',
            label: lang.t('PMS attributes it applies to', 'housekeeping'),
            options: asChoices(ofPms),
            required: forNobody,
            // One that was deleted by now is still among the chosen.
            check: chosen => !ofPms.some(({ ID }) => chosen.includes(Number(ID))) && forNobody,
          } satisfies Field,
        ]
      : []),
  ]
}

/** What is done beside the cleaning that an interval decides about. */
function besides(labels: HousekeepingLabel[]): Field[] {
  const tasks = labels.filter(one => !isOfPms(one) && (!one.role || ['refresh', 'linenChange'].includes(one.role)))
  return [
    {
      name: 'cleaningDayLabels',
      type: 'choices',
      label: lang.t('Also done on days with cleaning', 'housekeeping'),
      options: asChoices(tasks),
    },
    {
      name: 'allowedLabels',
      type: 'choices',
      label: lang.t('Done on days without cleaning, too', 'housekeeping'),
      options: asChoices([...labels.filter(isOfPms), ...tasks]),
    },
    {
      name: 'activateChecklistOnSkippedDay',
      type: 'flag',
      label: lang.t('The checklist above also applies on days without cleaning', 'housekeeping'),
    },
  ]
}

/** What a role needs to know. */
function ruleFields(
  values: LabelValues,
  { ID, role }: Partial<HousekeepingLabel>,
  { labels, place }: LabelContext,
): Field[] {
  switch (role) {
    case 'linenChange':
      // After a departure it comes by itself.
      if (!ID && !knowsGuests(place.quorlID)) return []
      return [{ name: 'repeats', type: 'slot', label: lang.t('When', 'housekeeping') }]
    case 'refresh': {
      const options = [...new Set([...spans, values.refreshAfter])].sort((a, b) => a - b)
      return [
        {
          name: 'refreshAfter',
          type: 'choice',
          label: lang.t('Vacant for', 'housekeeping'),
          options: options.map(value => ({ value, label: vacantDays(value) })),
        },
      ]
    }
    case 'earlyCheckin':
      return period(values, 'etaStart', 'etaEnd', [
        lang.t('Arrival from', 'housekeeping'),
        lang.t('Arrival until', 'housekeeping'),
      ])
    case 'lateCheckout':
      return period(values, 'etdStart', 'etdEnd', [
        lang.t('Departure from', 'housekeeping'),
        lang.t('Departure until', 'housekeeping'),
      ])
    case 'critical':
      return [
        {
          name: 'criticalTimeDiff',
          type: 'number',
          label: lang.t('Maximum minutes between departure and arrival', 'housekeeping'),
          required: true,
          min: 0,
          max: 1439,
        },
      ]
    case 'interval':
      return intervalFields(values, labels)
    default:
      return []
  }
}

/** Who may switch it on and off in a room. A rush is always switched by hand. */
function switchFields(values: LabelValues, { role }: Partial<HousekeepingLabel>, { place }: LabelContext): Field[] {
  const people = { type: 'people', users: false, groupsWithoutUsers: true, quorlID: place.quorlID } as const
  const isRush = role === 'rush'
  const part = (
    flag: 'mayActivate' | 'mayDeactivate',
    groups: 'activators' | 'deactivators',
    text: 'activateButtonText' | 'deactivateButtonText',
    words: string[],
  ): (Field | false)[] => [
    !isRush && { name: flag, type: 'flag', label: words[0]! },
    values[flag] && {
      ...people,
      name: groups,
      label: words[1]!,
      hint: lang.t('Supervisors always can.', 'housekeeping'),
    },
    values[flag] && { name: text, type: 'text', label: words[2]!, maxlength: 250 },
  ]
  return [
    ...part('mayActivate', 'activators', 'activateButtonText', [
      lang.t('Can be added to a room', 'housekeeping'),
      lang.t('Groups that can add it', 'housekeeping'),
      lang.t('Text on the button that adds it', 'housekeeping'),
    ]),
    ...part('mayDeactivate', 'deactivators', 'deactivateButtonText', [
      lang.t('Can be removed from a room', 'housekeeping'),
      lang.t('Groups that can remove it', 'housekeeping'),
      lang.t('Text on the button that removes it', 'housekeeping'),
    ]),
  ].filter(field => field !== false)
}

/** First what every label has; then, folded, what few need. */
export function labelFields(
  values: LabelValues,
  label: Partial<HousekeepingLabel>,
  context: LabelContext,
): FormEntry<LabelValues>[] {
  const { house, settingGroups, place } = context
  const { role, ID } = label
  const incomplete = lang.t('Please specify a name and a color for this label!', 'housekeeping')
  const noWorkflow = lang.t('You have to activate this label for at least one workflow!', 'housekeeping')
  /** What the rule says that these values make. */
  const rule = () => mainSetting({ ...(label as HousekeepingLabel), options: optionsOf(values, label) })
  const needsRooms = values.rooms.kind !== 'rooms' || hasLostRooms(label, place)
  return [
    { name: 'name', type: 'text', label: lang.t('Name', 'housekeeping'), required: incomplete, maxlength: 250 },
    {
      name: 'color',
      type: 'own',
      component: markRaw(ColorInput),
      label: lang.t('Color', 'housekeeping'),
      required: incomplete,
    },
    {
      name: 'rooms',
      type: 'slot',
      label: place.flavour === 'ppm' ? lang.t('Purpose', 'housekeeping') : lang.t('For which rooms', 'housekeeping'),
      inWords: () =>
        lang.list(place.roomTypes.flatMap(({ ID, name }) => (values.rooms.types.includes(ID) ? name : []))) ||
        lang.t('Rooms', 'housekeeping'),
      check: () =>
        needsRooms &&
        !values.rooms.types.length &&
        lang.t('You have to activate this label for at least one room type!', 'housekeeping'),
    },
    ...ruleFields(values, label, context).map(field => (field.type === 'slot' ? { ...field, inWords: rule } : field)),
    {
      name: 'cases',
      type: 'slot',
      label: lang.t('Workflows', 'housekeeping'),
      required: noWorkflow,
      check: () => !place.routines.some(routine => casesIn(values, routine.ID).length) && noWorkflow,
    },
    { name: 'checklist', type: 'slot', label: lang.t('Checklist', 'checklist') },
    role === 'interval' && {
      section: lang.t('Days with and without cleaning', 'housekeeping'),
      fields: besides(context.labels),
    },
    !role &&
      !isOfPms(label) && {
        section: lang.t('Repeat', 'housekeeping'),
        open: values.repeats,
        fields: [{ name: 'repeats', type: 'slot', label: lang.t('When', 'housekeeping'), inWords: rule }],
      },
    {
      section: `${house.getCreditsWording(true)} · ${lang.t('Priority', 'housekeeping')}`,
      fields: [
        { name: 'defaultCredits', type: 'number', label: house.getCreditsWording(true), ...creditBounds },
        {
          name: 'settings',
          type: 'slot',
          label: lang.t('Depending on the case', 'housekeeping'),
          check: () =>
            place.routines.some(({ ID: routineID }) =>
              casesIn(values, routineID).some(one =>
                isAmiss(values.settings[caseOf(routineID, one)]?.credits, creditBounds),
              ),
            ) && lang.t('No valid number!', 'checklist'),
        },
        {
          name: 'priority',
          type: 'own',
          component: markRaw(PriorityInput),
          label:
            role === 'interval' ? lang.t('Interval priority', 'housekeeping') : lang.t('Work priority', 'housekeeping'),
          settings: {
            use: {
              house,
              settingGroups,
              mode: role === 'interval' ? 'interval' : 'work',
              hideLabelIds: ID ? [ID] : [],
            },
          },
        },
      ],
    },
    (!role || role === 'rush') && {
      section: lang.t('Added by hand', 'housekeeping'),
      open: role === 'rush',
      fields: switchFields(values, label, context),
    },
  ]
}
