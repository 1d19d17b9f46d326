import type { GenericField } from '../../../api/fields.ts'
import { translateDefaultNames } from '../../../api/texts/defaultNames.ts'
import type { ActionBox, ActionBoxValue, ActionFieldValue } from '../../../api/tasks/taskActions.ts'
import type { Database } from '../../core/data/database.ts'
import { toolsOf } from '../../core/org/tools.ts'
import { escapeHtml } from '../../core/requests/pages.ts'
import { textsFor } from '../../core/texts.ts'
import { mayReadResult, rightsOn } from '../rights.ts'
import type { OccurrenceRow, HistoryRow } from '../rows.ts'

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

const valueOf = (field: GenericField, value: unknown): ActionBoxValue => ({
  label: field.label ?? field.name,
  type: shownTypes.find(type => type === field.type) ?? 'string',
  value: typeof value === 'object' ? JSON.stringify(value) : value,
})

const isSet = (value: unknown) => value !== undefined && value !== null && value !== '' && value !== '[]'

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
export function actionBoxes(db: Database, readerID: number, occurrence: OccurrenceRow): ActionBox[] {
  const tool = toolOf(db, readerID, occurrence)
  if (!tool) return []
  const stored =
    (JSON.parse(occurrence.options) as { additionalFields?: Record<string, unknown> }).additionalFields ?? {}
  const toolFields = (tool.additionalFields ?? []).flatMap(field =>
    isSet(stored[field.name]) ? [valueOf(field, stored[field.name])] : [],
  )
  const actionFields = actionFieldValues(db, readerID, occurrence).map(
    ({ action, createrID, createTime, fields }): ActionBox => {
      const definitions = tool.actionFields?.[action] ?? []
      return {
        headline: escapeHtml(tool.titleDetail ?? tool.name),
        show: true,
        user: createrID,
        time: createTime,
        values: definitions.flatMap(field => {
          const value = fields.find(item => item.name === field.name)?.value
          return isSet(value) ? [valueOf(field, value)] : []
        }),
      }
    },
  )
  const headline = escapeHtml(tool.titleDetail ?? tool.name)
  return toolFields.length ? [{ headline, show: true, values: toolFields }, ...actionFields] : actionFields
}
