import { recipientItems, recipientsToJson, type TagInputItem } from '@/core/people/recipients.ts'
import { hasValue, plainText, sameId } from '@/core/text.ts'
import { lang } from '@/i18n/lang.ts'
import type { AnyValues, FieldOption, FormField } from '@/ui/forms/formFields.ts'
import { firstValue, formFieldOf, sentFields } from '@/ui/forms/genericFields.ts'
import type { Id, RecipientsJson } from '@api/common.ts'
import type { DataType } from '@api/tasks/customFields.ts'
import type { GenericField } from '@api/fields.ts'
import { inheritedValue, inheritedRecord, setsField } from '@api/org/inheritance.ts'
import type { NotificationFlag } from '@api/tasks/tasks.ts'
import type { EscalationTimes, TypeSaveRequest } from '@api/tasks/taskTypes.ts'
import type { CategoryTreeNode } from '@api/org/trees.ts'
import { escalationTimes } from '../timeSpans.ts'
import { fieldText } from './fieldText.ts'
import type { TypeTree } from './typeTrees.ts'

type Path = CategoryTreeNode[]

/** A group of settings, which a type either defines itself or inherits as a whole. */
export interface TypeGroup {
  name: string
  title: string
  isOwn: (node: CategoryTreeNode) => boolean
  /**
   * Returns the values for the inputs of this group. They apply to the last type of the path, which may have inherited
   * them.
   */
  read: (path: Path) => AnyValues
  inputs: (values: AnyValues) => FormField[]
  /** Returns the values of this group as text. */
  text: (values: AnyValues) => string
  send: (values: AnyValues) => Partial<TypeSaveRequest>
  /** The values to send if the type inherits this group. */
  neutral: Partial<TypeSaveRequest>
}

interface GroupContext {
  quorlID: Id
  info: TypeTree
  dataTypes: DataType[]
}

/** Returns a function that tells whether a type defines any of these fields itself. */
const definesAny =
  (...fields: string[]) =>
  (node: CategoryTreeNode) =>
    fields.some(field => setsField(field, node[field]))

/**
 * A setting with people, such as the recipients of new entries. `name` is the field of the form and of the request,
 * `field` that of the type.
 */
function peopleGroup(
  { quorlID, info }: GroupContext,
  name: 'recipients' | 'observer' | 'dispatcher',
  field: string,
  title: string,
): TypeGroup {
  return {
    name,
    title,
    isOwn: definesAny(field),
    read: path => ({ [name]: recipientItems(inheritedValue<RecipientsJson>(path, field)) }),
    inputs: () => [{ name, type: 'people', label: title, required: true, quorlID, exclusionStates: [info.lock] }],
    text: values => lang.list((values[name] as TagInputItem[]).map(item => item.name)),
    send: values => ({ [name]: recipientsToJson(values[name] as TagInputItem[]) }),
    neutral: { [name]: { user: [], groups: [] } },
  }
}

/** A setting with a few options. `name` is the field of the form and of the request, `field` that of the type. */
function choiceGroup(
  name: 'priority' | 'public',
  field: string,
  title: string,
  options: FieldOption[],
  readValue: (value: unknown) => unknown,
): TypeGroup {
  return {
    name,
    title,
    isOwn: definesAny(field),
    read: path => ({ [name]: readValue(inheritedValue(path, field)) }),
    inputs: () => [{ name, type: 'radio', label: title, required: true, options }],
    text: values => options.find(({ value }) => value === values[name])?.label ?? '',
    send: values => ({ [name]: values[name] }),
    neutral: { [name]: null },
  }
}

type Words = NonNullable<TypeTree['words']>

/** The settings for the steps of an entry, from its acceptance to its completion. */
function optionsGroup(words: Words): TypeGroup {
  const flags = [
    { name: 'needsAcception', label: words.acception, isOnByDefault: true },
    { name: 'needsEvaluation', label: words.evaluation, isOnByDefault: false },
    { name: 'needsResult', label: words.result, isOnByDefault: false },
    { name: 'recipientEdit', label: lang.t('Allow recipients to edit this entry.', 'tasks'), isOnByDefault: false },
  ]
  const finishTypes: FieldOption[] = [
    { value: 1, label: lang.t('By one person', 'tasks') },
    { value: 0, label: lang.t('By each recipient', 'tasks') },
    { value: 2, label: lang.t('Cooperative', 'tasks') },
  ]
  const completion = lang.t('Completion', 'tasks')
  return {
    name: 'options',
    title: lang.t('Options', 'tasks'),
    isOwn: definesAny('config', 'notificationType'),
    read(path) {
      const config = inheritedValue<Record<string, unknown>>(path, 'config') ?? {}
      const values: AnyValues = { finishType: Number(config.finishType ?? 1) }
      for (const { name, isOnByDefault } of flags) values[name] = hasValue(config[name] ?? isOnByDefault)
      return values
    },
    inputs: () => [
      ...flags.map(({ name, label }) => ({ name, label, type: 'flag' as const })),
      { name: 'finishType', type: 'radio', label: completion, options: finishTypes },
    ],
    text(values) {
      const activeFlags = flags.filter(({ name }) => values[name])
      const flagTexts = activeFlags.map(({ label }) => label.replace(/\.$/, ''))
      const finishType = finishTypes.find(({ value }) => value === values.finishType)
      return [...flagTexts, lang.labelled(completion, finishType?.label ?? '')].join(' · ')
    },
    send: ({ needsAcception, needsEvaluation, needsResult, recipientEdit, finishType }) => ({
      needsAcception,
      needsEvaluation,
      needsResult,
      recipientEdit,
      finishType,
    }),
    neutral: { needsAcception: null, needsEvaluation: null, needsResult: null, recipientEdit: null },
  }
}

/**
 * Returns the occasions for notifications, each with the people who can be notified. The value of an option consists of
 * both, such as "commentRecipient".
 */
function notificationOccasions() {
  const people = [
    { name: 'Creater', label: lang.t('To creator', 'tasks') },
    { name: 'Recipient', label: lang.t('To recipients', 'tasks') },
    { name: 'Subscriber', label: lang.t('To observer', 'tasks') },
  ]
  const occasions = [
    { name: 'create', label: lang.t('About creation', 'tasks') },
    { name: 'comment', label: lang.t('About comments', 'tasks') },
    { name: 'stateChange', label: lang.t('About status changes', 'tasks') },
    { name: 'escalation', label: lang.t('Escalation', 'tasks') },
  ]
  return occasions.map(occasion => {
    const options = people.map(({ name, label }) => ({ value: `${occasion.name}${name}` as NotificationFlag, label }))
    // Authors are not notified of their own new entries.
    return { ...occasion, options: options.filter(({ value }) => value !== 'createCreater') }
  })
}

/** The settings for who is notified, and about what. By default, everybody is notified about everything. */
function notificationGroup(): TypeGroup {
  const occasions = notificationOccasions()
  return {
    name: 'notificationConfig',
    title: lang.t('Notifications', 'tasks'),
    isOwn: definesAny('notificationConfig'),
    read(path) {
      const activeFlags = inheritedValue<string[]>(path, 'notificationConfig')
      const isActive = (flag: NotificationFlag) => activeFlags?.includes(flag) ?? true
      const values: AnyValues = {}
      for (const { name, options } of occasions) values[name] = options.map(({ value }) => value).filter(isActive)
      return values
    },
    inputs: () => occasions.map(({ name, label, options }) => ({ name, label, options, type: 'choices' as const })),
    text(values) {
      const texts: string[] = []
      for (const { name, label, options } of occasions) {
        const activeOptions = options.filter(({ value }) => (values[name] as string[]).includes(value))
        const people = lang.list(activeOptions.map(option => option.label))
        if (activeOptions.length) texts.push(lang.labelled(label, people))
      }
      return texts.join(' · ')
    },
    send: values => ({ notificationConfig: occasions.flatMap(({ name }) => values[name] as string[]) }),
    neutral: { notificationConfig: null },
  }
}

/** The settings for whether and when people are notified that an entry isn't done. */
function escalationGroup(words: Words): TypeGroup {
  const options = escalationTimes().map(({ minutes, label }): FieldOption => ({ value: minutes, label }))
  const afterCreation = lang.t('after creation', 'tasks')
  return {
    name: 'escalation',
    title: lang.t('Escalation', 'tasks'),
    isOwn: definesAny('escalationTimes'),
    read(path) {
      const escalation = inheritedValue<Partial<EscalationTimes>>(path, 'escalationTimes') ?? {}
      const { escalationTime = 'no', escalationType = 'createTime' } = escalation
      if (escalationTime === 'no') return { escalationType, sendEscalation: false, escalationTime: null }
      return { escalationType, sendEscalation: true, escalationTime: Number(escalationTime) }
    },
    inputs(values) {
      const switchField: FormField = { name: 'sendEscalation', type: 'flag', label: words.escalation }
      if (!values.sendEscalation) return [switchField]
      return [switchField, { name: 'escalationTime', type: 'choice', label: afterCreation, options, required: true }]
    },
    text({ sendEscalation, escalationTime }) {
      if (!sendEscalation) return lang.t('None', 'tasks')
      const time = options.find(({ value }) => value === escalationTime)?.label ?? ''
      return `${time} ${afterCreation}`
    },
    send: ({ escalationType, sendEscalation, escalationTime }) => ({
      escalation: { escalationType, sendEscalation, escalationTime: sendEscalation ? escalationTime : 'no' },
    }),
    neutral: { escalation: null },
  }
}

/** The setting for the data type, which says what additional fields the entries have. */
function dataTypeGroup({ quorlID, dataTypes }: GroupContext): TypeGroup {
  const title = lang.t('Data type', 'repairs')
  const options = dataTypes
    .filter(type => type.quorlID === undefined || sameId(type.quorlID, quorlID))
    .map(({ ID, name }) => ({ value: String(ID), label: name }))
  return {
    name: 'dataType',
    title,
    isOwn: definesAny('dataTypeID'),
    read(path) {
      const dataTypeID = String(inheritedValue<Id>(path, 'dataTypeID') ?? '')
      return { dataTypeID: dataTypeID || null }
    },
    inputs: () => [{ name: 'dataTypeID', type: 'choice', label: title, required: true, options }],
    text: ({ dataTypeID }) => options.find(({ value }) => value === dataTypeID)?.label ?? '',
    send: ({ dataTypeID }) => ({ dataTypeID }),
    neutral: { dataTypeID: '' },
  }
}

/** The setting of a type that fills a tool's field in new entries with a default value. */
function presetGroup({ quorlID }: GroupContext, field: GenericField): TypeGroup {
  const { name, label = name, type, meta } = field
  const input = formFieldOf({ ...field, optional: type === 'bool' }, quorlID)
  // The prefix distinguishes the field from settings with the same name.
  const groupName = `field ${name}`
  const requestWith = (value: unknown) => ({ additionalFields: { [name]: { name, value, meta } } })
  const defaultIn = (path: Path) => inheritedRecord(path, 'additionalFields')[name]
  return {
    name: groupName,
    title: label,
    isOwn: node => defaultIn([node]) !== undefined,
    read: path => ({ [groupName]: firstValue({ ...field, value: defaultIn(path), defaultValue: undefined }) }),
    inputs: () => (input ? [{ ...input, name: groupName } as FormField] : []),
    text({ [groupName]: value }) {
      const text = fieldText(field, value)
      return type === 'text' ? plainText(text) : text
    },
    send({ [groupName]: value }) {
      const [sentField] = sentFields([field], { [name]: value })
      return requestWith(sentField?.value ?? null)
    },
    neutral: type === 'tree' ? requestWith([]) : {},
  }
}

/** Groups that only types of repairs, guest requests and tools have. Types of tasks only define people. */
function reportGroups(context: GroupContext, words: Words): TypeGroup[] {
  const priorities = ['low', 'normal', 'high', 'max'].map(value => ({
    value,
    label: lang.t(`priority_${value}`, 'tasks'),
  }))
  const visibilities = [
    { value: 'yes', label: lang.t('Public', 'tasks') },
    { value: 'no', label: lang.t('Not public', 'tasks') },
  ]
  const readPriority = (value: unknown) => value ?? 'normal'
  const readVisibility = (value: unknown) => {
    if (value === undefined) return null
    return hasValue(value) ? 'yes' : 'no'
  }
  return [
    peopleGroup(context, 'dispatcher', 'dispatcher', lang.t('Dispatcher', 'tasks')),
    choiceGroup('priority', 'priority', lang.t('Priority', 'tasks'), priorities, readPriority),
    choiceGroup('public', 'isPublic', lang.t('Publicity', 'tasks'), visibilities, readVisibility),
    optionsGroup(words),
    notificationGroup(),
    escalationGroup(words),
  ]
}

/** Returns all groups of settings for the types of a tree. */
export function typeGroups(context: GroupContext): TypeGroup[] {
  const { info, quorlID } = context
  const groups = [
    peopleGroup(context, 'recipients', 'defaultRecipients', lang.t('Recipients', 'tasks')),
    peopleGroup(context, 'observer', 'defaultObservers', lang.t('Observer', 'tasks')),
  ]
  if (info.words) groups.push(...reportGroups(context, info.words))
  if (info.hasDataTypes) groups.push(dataTypeGroup(context))
  const visibleFields = (info.fieldsOf?.(quorlID) ?? []).filter(({ type }) => type !== 'hidden')
  for (const field of visibleFields) groups.push(presetGroup(context, field))
  return groups
}

/** Converts the values of all groups to a request. `own` names the groups that the type defines itself. */
export function typeSettings(groups: TypeGroup[], own: string[], values: AnyValues): Partial<TypeSaveRequest> {
  const parts = groups.map(group => (own.includes(group.name) ? group.send(values) : group.neutral))
  const settings = Object.assign({}, ...parts) as Partial<TypeSaveRequest>
  // Each field of a tool is a group of its own, and all of them send `additionalFields`: combine these.
  if (settings.additionalFields) {
    settings.additionalFields = Object.assign({}, ...parts.map(part => part.additionalFields))
  }
  return settings
}
