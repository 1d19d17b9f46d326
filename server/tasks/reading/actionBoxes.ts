import type { GenericField } from '../../../api/fields.ts'
import { translateDefaultNames } from '../../../api/texts/defaultNames.ts'
import type { ActionBox, ActionBoxValue, ActionFieldValue } from '../../../api/tasks/taskActions.ts'
import type { Database } from '../../core/data/database.ts'
import { toolsOf } from '../../core/org/tools.ts'
import { escapeHtml } from '../../core/requests/pages.ts'
import { textsFor } from '../../core/texts.ts'
import { mayReadResult, rightsOn } from '../rights.ts'
import { optionsOf, type OccurrenceRow, type HistoryRow } from '../rows.ts'

/** Returns the tool to which an entry belongs, with its names in the language of the user. */
export function toolOf(db: Database, readerID: number, { type, quorlID }: Pick<OccurrenceRow, 'type' | 'quorlID'>) {
  const tool = toolsOf(db, quorlID).find(tool => tool.v2_tasks_type === type)
  return tool && translateDefaultNames(textsFor(db, readerID), tool)
}

const shownTypes: ActionBoxValue['type'][] = [
  'bool',
  'string',
  'text',
  'time',
  'user_group',
  'number',
  'tree',
  'select',
]

const isSet = (value: unknown) => value !== undefined && value !== null && value !== '' && value !== '[]'

/** Returns the entry that a field refers to, with its current state. Undefined if the user may not read it. */
type LoadEntry = (item: unknown) => object | undefined

/** Returns the entry that was created for a field. Fields of forms store it as JSON text. */
function linkedValue(value: unknown, loadEntry: LoadEntry): Pick<ActionBoxValue, 'type' | 'value'> | undefined {
  const entry = loadEntry(typeof value === 'string' ? parseItem(value) : value)
  return entry && { type: 'taskID' in entry ? 'tmEvent' : 'handover', value: entry }
}

function parseItem(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return undefined
  }
}

/** Returns the label of a selected option. Other values, and options that were removed, stay as they are. */
export const textOfOption = (value: unknown, field: GenericField | undefined) =>
  field?.meta?.options?.find(option => option.value === value)?.label ?? value

/** Returns the fields that have a value, as the detail page shows them. */
function filledFields(
  fields: GenericField[],
  valueOf: (name: string) => unknown,
  loadEntry: LoadEntry,
): ActionBoxValue[] {
  const shownValues: ActionBoxValue[] = []
  for (const field of fields) {
    const { name, type, label = name, meta } = field
    const value = valueOf(name)
    if (type === 'hidden' || !isSet(value)) continue
    if (type === 'post') {
      const linked = linkedValue(value, loadEntry)
      if (linked) shownValues.push({ label, ...linked })
      continue
    }
    shownValues.push({
      label,
      type: shownTypes.find(shownType => shownType === type) ?? 'string',
      value: typeof value === 'object' ? JSON.stringify(value) : textOfOption(value, field),
      key: type === 'tree' ? meta?.key : undefined,
    })
  }
  return shownValues
}

/** Returns the additional fields that users filled in for status actions, as far as this user may read them. */
export function actionFieldValues(db: Database, readerID: number, occurrence: OccurrenceRow) {
  const steps = db.all<HistoryRow>(
    'SELECT * FROM taskHistory WHERE eventID = ? AND fields IS NOT NULL ORDER BY ID',
    occurrence.eventID,
  )
  const rights = rightsOn(db, occurrence, readerID)
  return steps
    .filter(step => mayReadResult(rights, step, readerID))
    .map(step => ({ ...step, fields: JSON.parse(step.fields!) as ActionFieldValue[] }))
}

/** Returns the fields of a tool's entry, and those that users filled in for status actions, for the detail page. */
export function actionBoxes(
  db: Database,
  readerID: number,
  occurrence: OccurrenceRow,
  loadEntry: LoadEntry,
): ActionBox[] {
  const tool = toolOf(db, readerID, occurrence)
  if (!tool) return []
  const headline = escapeHtml(tool.titleDetail ?? tool.name)
  const boxes: ActionBox[] = []
  const { additionalFields: storedValues = {} } = optionsOf(occurrence)
  const toolValues = filledFields(tool.additionalFields ?? [], name => storedValues[name], loadEntry)
  if (toolValues.length) boxes.push({ headline, show: true, values: toolValues })

  for (const { action, createrID, createTime, fields } of actionFieldValues(db, readerID, occurrence)) {
    const valueOf = (name: string) => fields.find(field => field.name === name)?.value
    const values = filledFields(tool.actionFields?.[action] ?? [], valueOf, loadEntry)
    boxes.push({ headline, show: true, user: createrID, time: createTime, values })
  }
  return boxes
}
