import type { Id } from '../../api/common.ts'
import type { CustomFieldValuesAnswer, DataTypeAnswer } from '../../api/tasks/customFields.ts'
import type { FastifyInstance } from 'fastify'
import { requireQuorl } from '../core/org/access.ts'
import { HttpError } from '../core/httpError.ts'
import { idSchema, objectSchema } from '../core/requests/schemas.ts'
import { requireEntry } from '../entries/requireEntry.ts'
import { fieldsOfDataType, fieldValues } from './customFieldValues.ts'
import { openTask } from './openTask.ts'

/** Routes that return the custom fields of tasks and machines, and their values. */
export function customField(app: FastifyInstance) {
  const { db } = app

  app.post<{ Params: { dataTypeID: string } }>('/customField/dataTypeInfo/:dataTypeID', (request): DataTypeAnswer => {
    const dataTypeID = Number(request.params.dataTypeID)
    const type = db.get<{ quorlID: number }>('SELECT quorlID FROM dataTypes WHERE ID = ?', dataTypeID)
    if (!type) throw new HttpError(404, 'This no longer exists.')
    requireQuorl(request, type.quorlID)
    return { success: true, dataTypeInfo: { customFields: fieldsOfDataType(db, dataTypeID) } }
  })

  app.post(
    '/customField/listCustomFieldValues',
    { schema: { body: objectSchema<{ quorlID?: Id; poolID: Id }>({ poolID: idSchema }, { quorlID: idSchema }) } },
    (request): CustomFieldValuesAnswer => {
      const poolID = Number(request.body.poolID)
      // Users who may read a task or machine may also read its custom fields.
      const occurrence = db.get<{ taskID: number; dayID: number }>(
        'SELECT taskID, dayID FROM taskVersions JOIN taskDays ON versionID = taskVersions.ID WHERE customFieldPoolID = ?',
        poolID,
      )
      if (occurrence) {
        openTask(request, occurrence)
        return { success: true, customFieldValuesList: fieldValues(db, poolID) }
      }
      const asset = db.get<{ ID: number }>('SELECT ID FROM assets WHERE customFieldPoolID = ?', poolID)
      if (!asset) return { success: true, customFieldValuesList: [] }
      requireEntry(request, { kind: 'asset', ID: asset.ID, dayID: 0 })
      return { success: true, customFieldValuesList: fieldValues(db, poolID) }
    },
  )
}
