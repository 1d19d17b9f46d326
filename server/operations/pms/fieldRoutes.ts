import type { Answer, Id } from '../../../api/common.ts'
import {
  pmsTypes,
  type PmsCustomerList,
  type PmsFieldChange,
  type PmsFieldItem,
  type PmsFieldList,
} from '../../../api/operations/works/pmsFields.ts'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { hasRight, requireRight } from '../../core/org/rights.ts'
import { sessionOf } from '../../core/org/access.ts'
import { HttpError } from '../../core/httpError.ts'
import { idSchema, optionalIdSchema, objectSchema, scalarSchema, stringSchema } from '../../core/requests/schemas.ts'
import { requireWorkAccess } from '../works/openWork.ts'
import { invalidatePlanningRules } from '../works/days.ts'
import type { FieldRow } from '../works/pmsInterpreter.ts'
import { readListState } from './stayLists.ts'

const pmsField = objectSchema(
  {},
  {
    objType: { enum: pmsTypes },
    syncStatus: { enum: ['', 'noImport'] },
    objID: optionalIdSchema,
    meta: objectSchema(
      {},
      { activateFilter: scalarSchema, textFilter: { type: 'array', items: stringSchema(250), maxItems: 200 } },
    ),
  },
)

/** Routes by which administrators define what the fields of their reservation system mean. */
export function pmsFieldRoutes(app: FastifyInstance) {
  const { db } = app

  type OfCustomer = { customerID: Id; types?: string }
  const ofCustomer = objectSchema<OfCustomer>({ customerID: idSchema }, { types: stringSchema(200) })
  function requireCustomer(request: FastifyRequest<{ Querystring: OfCustomer }>) {
    const customerID = Number(request.query.customerID)
    const customer = db.get<{ quorlID: number }>('SELECT quorlID FROM apiCustomers WHERE ID = ?', customerID)
    if (!customer) throw new HttpError(403, 'You are not allowed to do this.')
    return { customerID, quorlID: requireRight(request, customer.quorlID, 'housekeeping', 'administrate') }
  }

  app.get(
    '/api/pmsCustomers',
    { schema: { querystring: objectSchema<{ quorlID: Id }>({ quorlID: idSchema }) } },
    async (request): Promise<PmsCustomerList> => {
      // Managers see the problems with the list of stays, since they may be the ones who write it.
      const quorlID = requireWorkAccess(request, request.query.quorlID, 'housekeeping', 'manage')
      const canConfigure = hasRight(db, sessionOf(request).userID, quorlID, 'housekeeping', 'administrate')
      const customers = db.all<{ ID: number; name: string }>(
        'SELECT ID, name FROM apiCustomers WHERE quorlID = ? AND ? ORDER BY ID',
        quorlID,
        canConfigure ? 1 : 0,
      )
      const stayList = await readListState(db, quorlID)
      return { success: true, customers, ...(stayList && { stayList }) }
    },
  )

  app.get('/api/pmsFieldItems', { schema: { querystring: ofCustomer } }, (request): PmsFieldList => {
    const { customerID } = requireCustomer(request)
    const types = (request.query.types ?? pmsTypes.join()).split(',')
    const rows = db.all<FieldRow>('SELECT * FROM pmsFields WHERE customerID = ? ORDER BY ID', customerID)
    const values = Map.groupBy(rows, ({ fieldID }) => fieldID)
    const fields = (values.get(null) ?? []).filter(({ objType }) => types.includes(objType))
    return {
      success: true,
      pmsFields: fields.map(({ fieldID: _, meta, ...field }): PmsFieldItem => ({
        ...field,
        meta: JSON.parse(meta),
        labels: (values.get(field.ID) ?? []).map(({ ID, externalObjID, syncStatus, objID }) => ({
          ID,
          externalObjID,
          customerID,
          syncStatus,
          objID,
        })),
      })),
    }
  })

  app.put(
    '/api/pmsFieldItems',
    { schema: { querystring: ofCustomer, body: objectSchema<PmsFieldChange>({ ID: idSchema, pmsField }) } },
    (request): Answer => {
      const { customerID, quorlID } = requireCustomer(request)
      const ID = Number(request.body.ID)
      const row = db.get<FieldRow>('SELECT * FROM pmsFields WHERE ID = ? AND customerID = ?', ID, customerID)
      if (!row) throw new HttpError(404, 'This no longer exists.')
      const { syncStatus, objID, ...field } = request.body.pmsField as Partial<PmsFieldItem>
      const labelID = Number(objID ?? 0) || null
      const isHere = () => db.get('SELECT 1 FROM workLabels WHERE ID = ? AND quorlID = ?', labelID, quorlID)
      if (labelID && labelID !== row.objID && !isHere()) throw new HttpError(409, 'This no longer exists.')
      const changes = {
        ...(syncStatus !== undefined && { syncStatus }),
        ...(objID !== undefined && { objID: labelID }),
        // Only a field has a type, which also applies to its values.
        ...(!row.fieldID && field.objType !== undefined && { objType: field.objType }),
        ...(!row.fieldID && field.meta && { meta: JSON.stringify(field.meta) }),
      }
      db.transaction(() => {
        if (Object.keys(changes).length) db.update('pmsFields', ID, changes)
        invalidatePlanningRules(db, quorlID)
      })
      return { success: true }
    },
  )
}
