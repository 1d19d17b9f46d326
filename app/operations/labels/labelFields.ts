import { lang } from '@/i18n/lang.ts'
import { isInvalidValue, type FieldOption, type FormEntry, type FormField } from '@/ui/forms/formFields.ts'
import { cleansNever, type HousekeepingLabel } from '@api/operations/works/labels.ts'
import type { SettingGroup } from '@api/operations/works/settings.ts'
import { markRaw } from 'vue'
import { knowsGuests } from '../flavours.ts'
import type { OperationsConfig } from '../qvFinishSetup.ts'
import ColorInput from './ColorInput.vue'
import {
  caseKey,
  selectedCases,
  creditBounds,
  lacksRoomTypes,
  timeToMinutes,
  labelOptions,
  type LabelPlace,
  type LabelValues,
} from './labelValues.ts'
import PriorityInput from './PriorityInput.vue'
import { ruleSummary, vacantDays } from './ruleTexts.ts'

export interface LabelContext {
  place: LabelPlace
  config: OperationsConfig
  settingGroups: SettingGroup[]
  /** All labels of the hotel, for fields that refer to other labels. */
  labels: HousekeepingLabel[]
}

type Field = FormField<LabelValues>

const spans = [1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 14, 30, 45, 60]
const asChoices = (labels: HousekeepingLabel[]): FieldOption<number>[] =>
  labels.map(({ ID, name }) => ({ value: Number(ID), label: name }))
const isFromPms = ({ createrType }: Partial<HousekeepingLabel>) => createrType === 'apiCustomer'

/** Fields for a period within a day. Midnight means that no time is set. */
function periodFields(
  values: LabelValues,
  start: 'etaStart' | 'etdStart',
  end: 'etaEnd' | 'etdEnd',
  words: string[],
): Field[] {
  const isMissing = (time: number | null) =>
    !timeToMinutes(time) && lang.t('Please choose a time later than 00:00.', 'housekeeping')
  const isEarly = (time: number | null) =>
    timeToMinutes(time)! < timeToMinutes(values[start])! && lang.t('The end is before the start.', 'housekeeping')
  return [
    { name: start, type: 'time', label: words[0]!, required: true, check: isMissing },
    { name: end, type: 'time', label: words[1]!, required: true, check: time => isMissing(time) || isEarly(time) },
  ]
}

function intervalFields(values: LabelValues, labels: HousekeepingLabel[]): Field[] {
  const ofPms = labels.filter(isFromPms)
  const noAttributeText = lang.t(
    'Please select at least one PMS attribute for which Green Option applies!',
    'housekeeping',
  )
  return [
    {
      name: 'intervalApplyType',
      type: 'slot',
      label: lang.t('When rooms are cleaned', 'housekeeping'),
      check: () =>
        cleansNever(labelOptions(values, { role: 'interval' })) &&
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
            required: noAttributeText,
            // A deleted attribute may still be selected, but isn't enough to save the label.
            check: chosen => !ofPms.some(({ ID }) => chosen.includes(Number(ID))) && noAttributeText,
          } satisfies Field,
        ]
      : []),
  ]
}

/** Fields that select which other tasks are done on days with and without cleaning. */
function cleaningDayFields(labels: HousekeepingLabel[]): Field[] {
  const tasks = labels.filter(one => !isFromPms(one) && (!one.role || ['refresh', 'linenChange'].includes(one.role)))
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
      options: asChoices([...labels.filter(isFromPms), ...tasks]),
    },
    {
      name: 'activateChecklistOnSkippedDay',
      type: 'flag',
      label: lang.t('The checklist above also applies on days without cleaning', 'housekeeping'),
    },
  ]
}

/** Fields that depend on the label's role. */
function ruleFields(
  values: LabelValues,
  { ID, role }: Partial<HousekeepingLabel>,
  { labels, place }: LabelContext,
): Field[] {
  switch (role) {
    case 'linenChange':
      // Without reservations, there is nothing to set: every cleaning counts as one after a departure, when linen is
      // always changed.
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
      return periodFields(values, 'etaStart', 'etaEnd', [
        lang.t('Arrival from', 'housekeeping'),
        lang.t('Arrival until', 'housekeeping'),
      ])
    case 'lateCheckout':
      return periodFields(values, 'etdStart', 'etdEnd', [
        lang.t('Departure from', 'housekeeping'),
        lang.t('Departure until', 'housekeeping'),
      ])
    case 'critical':
      return [
        {
          name: 'criticalTimeDiff',
          type: 'number',
          label: lang.t('Maximum minutes between guests', 'housekeeping'),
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

/** Fields that select who may switch the label on and off in a room. "Rush" is always switched by hand. */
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

/** Returns the fields of a label's form. Those that few labels need are in collapsed sections. */
export function labelFields(
  values: LabelValues,
  label: Partial<HousekeepingLabel>,
  context: LabelContext,
): FormEntry<LabelValues>[] {
  const { config, settingGroups, place } = context
  const { role, ID } = label
  const incomplete = lang.t('Please specify a name and a color for this label!', 'housekeeping')
  const noWorkflow = lang.t('You have to activate this label for at least one workflow!', 'housekeeping')
  /** Returns a summary of the rule that the form's values define. */
  const rule = () => ruleSummary({ ...(label as HousekeepingLabel), options: labelOptions(values, label) })
  const needsRooms = values.rooms.kind !== 'rooms' || lacksRoomTypes(label, place)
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
      check: () => !place.routines.some(routine => selectedCases(values, routine.ID).length) && noWorkflow,
    },
    { name: 'checklist', type: 'slot', label: lang.t('Checklist', 'checklist') },
    role === 'interval' && {
      section: lang.t('Days with and without cleaning', 'housekeeping'),
      fields: cleaningDayFields(context.labels),
    },
    !role &&
      !isFromPms(label) && {
        section: lang.t('Repeat', 'housekeeping'),
        open: values.repeats,
        fields: [{ name: 'repeats', type: 'slot', label: lang.t('When', 'housekeeping'), inWords: rule }],
      },
    {
      section: `${config.getCreditsWording(true)} · ${lang.t('Priority', 'housekeeping')}`,
      fields: [
        { name: 'defaultCredits', type: 'number', label: config.getCreditsWording(true), ...creditBounds },
        {
          name: 'settings',
          type: 'slot',
          label: lang.t('Depending on the case', 'housekeeping'),
          check: () =>
            place.routines.some(({ ID: routineID }) =>
              selectedCases(values, routineID).some(one =>
                isInvalidValue(values.settings[caseKey(routineID, one)]?.credits, creditBounds),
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
              config,
              settingGroups,
              mode: role === 'interval' ? 'interval' : 'work',
              hideLabelIds: ID ? [ID] : [],
            },
          },
        },
      ],
    },
    (!role || role === 'rush') && {
      section: lang.t('Add or remove by hand', 'housekeeping'),
      open: role === 'rush',
      fields: switchFields(values, label, context),
    },
  ]
}
