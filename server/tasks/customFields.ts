import type { Id } from '../../api/common.ts'
import type { CustomFieldValue, CustomFieldValuesAnswer, DataTypeAnswer } from '../../api/customFields.ts'
import type { TaskEditRequest } from '../../api/taskEditing.ts'
import type { FastifyInstance } from 'fastify'
import { requireQuorl } from '../core/access.ts'
import type { Database } from '../core/database.ts'
import { Refusal } from '../core/refusal.ts'
import { id, record } from '../core/schemas.ts'
import { openEntry } from '../entries/openEntry.ts'
import { fieldsOfDataType } from './fieldRows.ts'
import { openTask } from './tasks2.ts'

const columns = {
  numberValue: null,
  stringValue: null,
  textValue: null,
  dateValue: null,
  datetimeValue: null,
  booleanValue: null,
}

/** What a pool holds, by the fields. */
export const fieldValues = (db: Database, poolID: number): CustomFieldValue[] =>
  db
    .all<{ customFieldID: number; value: string }>(
      'SELECT customFieldID, value FROM customFieldValues WHERE poolID = ? ORDER BY customFieldID',
      poolID,
    )
    .map(({ customFieldID, value }) => ({ customFieldID, ...columns, ...JSON.parse(value) }))

interface FieldsOfEntry {
  dataTypeID: number | null
  customFieldPoolID: number | null
}

/**
 * Keeps what a form's fields say in a pool of its own: other versions of the entry keep theirs. A form that couldn't read
 * them says nothing, and they stay.
 */
export function writeFieldValues(
  db: Database,
  quorlID: number,
  { dataTypeID, customFieldsValues }: Pick<TaskEditRequest, 'dataTypeID' | 'customFieldsValues'>,
  former: FieldsOfEntry = { dataTypeID: null, customFieldPoolID: null },
): FieldsOfEntry {
  const found = db.get<{ ID: number }>(
    'SELECT ID FROM dataTypes WHERE ID = ? AND quorlID = ?',
    Number(dataTypeID) || 0,
    quorlID,
  )
  const type = found?.ID ?? null
  if (customFieldsValues === undefined) {
    return { dataTypeID: type ?? former.dataTypeID, customFieldPoolID: former.customFieldPoolID }
  }
  if (!customFieldsValues?.length) return { dataTypeID: type, customFieldPoolID: null }
  const poolID = Number(db.run('INSERT INTO customFieldPools (quorlID) VALUES (?)', quorlID).lastInsertRowid)
  for (const { customFieldID, ...value } of customFieldsValues) {
    db.run(
      `INSERT OR REPLACE INTO customFieldValues (poolID, customFieldID, value)
       SELECT ?, ID, ? FROM customFields WHERE ID = ? AND quorlID = ?`,
      poolID,
      JSON.stringify(value),
      Number(customFieldID),
      quorlID,
    )
  }
  return { dataTypeID: type, customFieldPoolID: poolID }
}

/** The fields that entries carry, with what they hold. */
export function customField(app: FastifyInstance) {
  const { db } = app

  app.post<{ Params: { dataTypeID: string } }>('/customField/dataTypeInfo/:dataTypeID', (request): DataTypeAnswer => {
    const dataTypeID = Number(request.params.dataTypeID)
    const type = db.get<{ quorlID: number }>('SELECT quorlID FROM dataTypes WHERE ID = ?', dataTypeID)
    if (!type) throw new Refusal(404, 'There is no such data type')
    requireQuorl(request, type.quorlID)
    return { success: true, dataTypeInfo: { customFields: fieldsOfDataType(db, dataTypeID) } }
  })

  app.post<{ Body: { quorlID: Id; poolID: Id } }>(
    '/customField/listCustomFieldValues',
    { schema: { body: record({ poolID: id }, { quorlID: id }) } },
    (request): CustomFieldValuesAnswer => {
      const poolID = Number(request.body.poolID)
      // Whoever may read an entry may read its fields.
      const day = db.get<{ taskID: number; dayID: number }>(
        'SELECT taskID, dayID FROM taskVersions JOIN taskDays ON versionID = taskVersions.ID WHERE customFieldPoolID = ?',
        poolID,
      )
      const asset = day
        ? undefined
        : db.get<{ ID: number }>('SELECT ID FROM assets WHERE customFieldPoolID = ?', poolID)
      if (day) openTask(request, day)
      else if (asset) openEntry(request, { kind: 'asset', ID: asset.ID, dayID: 0 })
      else return { success: true, customFieldValuesList: [] }
      return { success: true, customFieldValuesList: fieldValues(db, poolID) }
    },
  )
}
