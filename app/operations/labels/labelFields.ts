import { lang } from '@/i18n/lang.ts'
import {
  isInvalidValue,
  needsWholeNumber,
  type FieldOption,
  type FormEntry,
  type FormField,
  type FormSection,
} from '@/ui/forms/formFields.ts'
import type { Id } from '@api/common.ts'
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
import type { PriorityUse } from './priorities.ts'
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

/** Returns the fields of a label's form. Those that few labels need are in collapsed sections. */
export function labelFields(
  values: LabelValues,
  label: Partial<HousekeepingLabel>,
  context: LabelContext,
): FormEntry<LabelValues>[] {
  const { place } = context
  const { role } = label
  const incompleteText = lang.t('Please specify a name and a color for this label!', 'housekeeping')
  /** Summarizes the rule that the form's values define, for fields without a text of their own. */
  const ruleText = () => ruleSummary({ ...(label as HousekeepingLabel), options: labelOptions(values, label) })
  const fieldsOfRole = ruleFields(values, label, context).map(field =>
    field.type === 'slot' ? { ...field, inWords: ruleText } : field,
  )
  const canRepeat = !role && !isFromPms(label)
  const canBeAddedByHand = !role || role === 'rush'
  return [
    { name: 'name', type: 'text', label: lang.t('Name', 'housekeeping'), required: incompleteText, maxlength: 250 },
    {
      name: 'color',
      type: 'own',
      component: markRaw(ColorInput),
      label: lang.t('Color', 'housekeeping'),
      required: incompleteText,
    },
    roomsField(values, label, place),
    ...fieldsOfRole,
    casesField(values, place),
    { name: 'checklist', type: 'slot', label: lang.t('Checklist', 'checklist') },
    role === 'interval' && {
      section: lang.t('Days with and without cleaning', 'housekeeping'),
      fields: cleaningDayFields(context.labels),
    },
    canRepeat && {
      section: lang.t('Repeat', 'housekeeping'),
      open: values.repeats,
      fields: [{ name: 'repeats', type: 'slot', label: lang.t('When', 'housekeeping'), inWords: ruleText }],
    },
    creditsSection(values, label, context),
    canBeAddedByHand && {
      section: lang.t('Add or remove by hand', 'housekeeping'),
      open: role === 'rush',
      fields: manualFields(values, label, place),
    },
  ]
}

function roomsField(values: LabelValues, label: Partial<HousekeepingLabel>, place: LabelPlace): Field {
  const isRequired = values.rooms.kind !== 'rooms' || lacksRoomTypes(label, place)
  const requiredText = lang.t('Please choose at least one.', 'housekeeping')
  return {
    name: 'rooms',
    type: 'slot',
    label: place.flavour === 'ppm' ? lang.t('Purpose', 'housekeeping') : lang.t('For which rooms', 'housekeeping'),
    inWords() {
      const selectedTypes = place.roomTypes.filter(({ ID }) => values.rooms.types.includes(ID))
      return lang.list(selectedTypes.map(({ name }) => name)) || lang.t('Rooms', 'housekeeping')
    },
    hint: isRequired ? requiredText : lang.t('Applies to all rooms unless you choose room types.', 'housekeeping'),
    check: () => isRequired && !values.rooms.types.length && requiredText,
  }
}

function casesField(values: LabelValues, { routines }: LabelPlace): Field {
  const missingText = lang.t('You have to activate this label for at least one workflow!', 'housekeeping')
  return {
    name: 'cases',
    type: 'slot',
    label: lang.t('Workflows', 'housekeeping'),
    required: missingText,
    check: () => !routines.some(({ ID }) => selectedCases(values, ID).length) && missingText,
  }
}

function creditsSection(
  values: LabelValues,
  { ID, role }: Partial<HousekeepingLabel>,
  { config, settingGroups, place }: LabelContext,
): FormSection<LabelValues> {
  const isInterval = role === 'interval'
  const hasInvalidCredits = () =>
    place.routines.some(({ ID: routineID }) =>
      selectedCases(values, routineID).some(condition =>
        isInvalidValue(values.settings[caseKey(routineID, condition)]?.credits, creditBounds),
      ),
    )
  const priorityUse: PriorityUse = {
    config,
    settingGroups,
    mode: isInterval ? 'interval' : 'work',
    hideLabelIds: ID ? [ID] : [],
  }
  return {
    section: `${config.getCreditsWording(true)} · ${lang.t('Priority', 'housekeeping')}`,
    fields: [
      { name: 'defaultCredits', type: 'number', label: config.getCreditsWording(true), ...creditBounds },
      {
        name: 'settings',
        type: 'slot',
        label: lang.t('Depending on the case', 'housekeeping'),
        check: () => hasInvalidCredits() && lang.t('No valid number!', 'checklist'),
      },
      {
        name: 'priority',
        type: 'own',
        component: markRaw(PriorityInput),
        label: isInterval ? lang.t('Interval priority', 'housekeeping') : lang.t('Work priority', 'housekeeping'),
        settings: { use: priorityUse },
      },
    ],
  }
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
      const options = [...new Set([...vacantDayOptions, values.refreshAfter])].sort((a, b) => a - b)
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
      return periodFields(
        values,
        { name: 'etaStart', label: lang.t('Arrival from', 'housekeeping') },
        { name: 'etaEnd', label: lang.t('Arrival until', 'housekeeping') },
      )
    case 'lateCheckout':
      return periodFields(
        values,
        { name: 'etdStart', label: lang.t('Departure from', 'housekeeping') },
        { name: 'etdEnd', label: lang.t('Departure until', 'housekeeping') },
      )
    case 'critical':
      return [
        {
          name: 'criticalTimeDiff',
          type: 'number',
          label: lang.t('Maximum minutes between guests', 'housekeeping'),
          required: true,
          min: 0,
          max: 1439,
          check: needsWholeNumber,
        },
      ]
    case 'interval':
      return intervalFields(values, labels)
    default:
      return []
  }
}

const vacantDayOptions = [1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 14, 30, 45, 60]

/** Fields for a period within a day. Midnight means that no time is set. */
function periodFields(
  values: LabelValues,
  start: { name: 'etaStart' | 'etdStart'; label: string },
  end: { name: 'etaEnd' | 'etdEnd'; label: string },
): Field[] {
  function checkTime(time: number | null): string | undefined {
    return timeToMinutes(time) ? undefined : lang.t('Please choose a time other than midnight.', 'housekeeping')
  }
  function checkEnd(time: number | null): string | undefined {
    const timeError = checkTime(time)
    if (timeError) return timeError
    const isBeforeStart = timeToMinutes(time)! < timeToMinutes(values[start.name])!
    return isBeforeStart ? lang.t('The end can’t be before the start.', 'housekeeping') : undefined
  }
  return [
    { ...start, type: 'time', required: true, check: checkTime },
    { ...end, type: 'time', required: true, check: checkEnd },
  ]
}

const isFromPms = ({ createrType }: Partial<HousekeepingLabel>) => createrType === 'apiCustomer'
const labelOptionsOf = (labels: HousekeepingLabel[]): FieldOption<number>[] =>
  labels.map(({ ID, name }) => ({ value: Number(ID), label: name }))

function intervalFields(values: LabelValues, labels: HousekeepingLabel[]): Field[] {
  const fields: Field[] = [
    {
      name: 'intervalApplyType',
      type: 'slot',
      label: lang.t('When rooms are cleaned', 'housekeeping'),
      check: () =>
        cleansNever(labelOptions(values, { role: 'interval' })) &&
        lang.t('Please keep at least one weekday for cleaning.', 'housekeeping'),
    },
    {
      name: 'isGreenOption',
      type: 'flag',
      label: lang.t('Green option: only for guests who have chosen it', 'housekeeping'),
    },
  ]
  if (!values.isGreenOption) return fields

  const pmsLabels = labels.filter(isFromPms)
  const missingText = lang.t('Please select at least one PMS attribute for which Green Option applies!', 'housekeeping')
  const pmsField: Field = {
    name: 'activePMSLabels',
    type: 'choices',
    label: lang.t('PMS attributes it applies to', 'housekeeping'),
    options: labelOptionsOf(pmsLabels),
    required: missingText,
    // A deleted attribute may still be selected, but isn't enough to save the label.
    check: selectedIDs => !pmsLabels.some(({ ID }) => selectedIDs.includes(Number(ID))) && missingText,
  }
  return [...fields, pmsField]
}

/** Fields that select which other tasks are done on days with and without cleaning. */
function cleaningDayFields(labels: HousekeepingLabel[]): Field[] {
  const pmsLabels = labels.filter(isFromPms)
  const taskLabels = labels.filter(
    label => !isFromPms(label) && (!label.role || label.role === 'refresh' || label.role === 'linenChange'),
  )
  return [
    {
      name: 'cleaningDayLabels',
      type: 'choices',
      label: lang.t('Extra tasks on cleaning days', 'housekeeping'),
      options: labelOptionsOf(taskLabels),
    },
    {
      name: 'allowedLabels',
      type: 'choices',
      label: lang.t('Also done on days without cleaning', 'housekeeping'),
      options: labelOptionsOf([...pmsLabels, ...taskLabels]),
    },
    {
      name: 'activateChecklistOnSkippedDay',
      type: 'flag',
      label: lang.t('The checklist above also applies on days without cleaning', 'housekeeping'),
    },
  ]
}

/** Fields that select who may add the label to a room, and who may remove it. */
function manualFields(values: LabelValues, { role }: Partial<HousekeepingLabel>, { quorlID }: LabelPlace): Field[] {
  const activationFields = manualActionFields(values.mayActivate, quorlID, {
    flag: { name: 'mayActivate', label: lang.t('Can be added to a room', 'housekeeping') },
    groups: { name: 'activators', label: lang.t('Groups that can add it', 'housekeeping') },
    buttonText: { name: 'activateButtonText', label: lang.t('Text on the button that adds it', 'housekeeping') },
  })
  const deactivationFields = manualActionFields(values.mayDeactivate, quorlID, {
    flag: { name: 'mayDeactivate', label: lang.t('Can be removed from a room', 'housekeeping') },
    groups: { name: 'deactivators', label: lang.t('Groups that can remove it', 'housekeeping') },
    buttonText: { name: 'deactivateButtonText', label: lang.t('Text on the button that removes it', 'housekeeping') },
  })
  const fields = [...activationFields, ...deactivationFields]
  // "Rush" is always added and removed by hand, so it can't be forbidden.
  return role === 'rush' ? fields.filter(({ type }) => type !== 'flag') : fields
}

interface ManualAction {
  flag: { name: 'mayActivate' | 'mayDeactivate'; label: string }
  groups: { name: 'activators' | 'deactivators'; label: string }
  buttonText: { name: 'activateButtonText' | 'deactivateButtonText'; label: string }
}

function manualActionFields(isAllowed: boolean, quorlID: Id, { flag, groups, buttonText }: ManualAction): Field[] {
  const flagField: Field = { ...flag, type: 'flag' }
  if (!isAllowed) return [flagField]
  return [
    flagField,
    {
      ...groups,
      type: 'people',
      users: false,
      groupsWithoutUsers: true,
      quorlID,
      hint: lang.t('Supervisors can always do this.', 'housekeeping'),
    },
    { ...buttonText, type: 'text', maxlength: 250 },
  ]
}
