import type { Answer, Id } from '../../../api/common.ts'
import type {
  ChargeRequest,
  Charging,
  DebitRequest,
  MinibarCharge,
  RoomMinibars,
} from '../../../api/operations/minibar.ts'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import type { Database } from '../../core/data/database.ts'
import { isInternalSql, requireRight } from '../../core/org/rights.ts'
import { sessionOf } from '../../core/org/access.ts'
import { HttpError } from '../../core/httpError.ts'
import { idSchema, objectSchema, timeSchema } from '../../core/requests/schemas.ts'
import { tapTime } from '../../core/requests/tapTime.ts'
import { secondsPerDay, unixNow } from '../../core/time/time.ts'
import { dayIn } from '../works/days.ts'
import { findUnit, type UnitRow } from '../works/rows.ts'
import { minibarsOf, reduceStock } from './stock.ts'

export const toHundredths = (price: number) => Math.round(price * 100)

/** Quantity of a product in one charge. The maximum is more than anybody takes. */
const count = { type: 'integer', minimum: 1, maximum: 1000 }

/** Returns the room in the request, or throws if the user may not see or charge its minibar. */
function requireMinibarRoom(request: FastifyRequest<{ Body: Charging }>, may: 'use' | 'read'): UnitRow {
  const { db } = request.server
  const unit = findUnit(db, Number(request.body.unitID))
  if (!unit) throw new HttpError(404, 'This no longer exists.')
  requireRight(request, unit.quorlID, 'minibar', may)
  // External users have access to the rooms where they work today, or worked when they entered this offline.
  const hasAccess = db.get(
    `SELECT 1 WHERE ${isInternalSql('?2')} OR EXISTS (SELECT 1 FROM works WHERE unitID = ?3 AND userID = ?1 AND day = ?4)`,
    sessionOf(request).userID,
    unit.quorlID,
    unit.ID,
    dayIn(db, unit.quorlID, tapTime(request)),
  )
  if (!hasAccess) throw new HttpError(403, 'You don’t have permission to do this.')
  return unit
}

interface Charge {
  articleID?: number
  title: string
  count: number
  price: number
  salesOutlet?: number
}

/**
 * Inserts the charges, with the time at which they were entered: they may have been queued offline. `inTransaction`
 * runs in the same transaction.
 */
function insertCharges(
  request: FastifyRequest<{ Body: Charging }>,
  unit: UnitRow,
  charges: Charge[],
  inTransaction?: () => void,
) {
  const { db } = request.server
  const { userID } = sessionOf(request)
  const createTime = tapTime(request)
  db.transaction(() => {
    const place = { quorlID: unit.quorlID, unitID: unit.ID, userID, createTime }
    for (const charge of charges) db.insert('minibarCharges', { ...charge, ...place })
    inTransaction?.()
  })
}

/** Returns a product, even if it was deleted since: the charge may have been queued offline. */
function requireArticle(db: Database, quorlID: number, ID: Id) {
  const article = db.get<{ ID: number; title: string; price: number }>(
    'SELECT ID, title, price FROM minibarArticles WHERE ID = ? AND quorlID = ?',
    Number(ID),
    quorlID,
  )
  if (!article) throw new HttpError(404, 'This no longer exists.')
  return article
}

/** Charges what was taken from a minibar. */
function debitStock(request: FastifyRequest<{ Body: DebitRequest }>): Answer {
  const { db } = request.server
  const { minibarID, charges } = request.body
  const unit = requireMinibarRoom(request, 'use')
  const minibar = db.get<{ ID: number }>(
    'SELECT ID FROM minibars WHERE ID = ? AND unitID = ? AND fillTime <= ?',
    Number(minibarID),
    unit.ID,
    tapTime(request),
  )
  const chargedArticles = charges.map(({ articleID, count: quantity }) => {
    const { ID, title, price } = requireArticle(db, unit.quorlID, articleID)
    return { articleID: ID, title, count: quantity, price: price * quantity }
  })
  insertCharges(request, unit, chargedArticles, () => {
    // The minibar may have been refilled or removed since.
    if (minibar) reduceStock(db, minibar.ID, chargedArticles)
  })
  return { success: true }
}

/** Charges a single product, or an amount without a product. */
function chargeRoom(request: FastifyRequest<{ Body: ChargeRequest }>): Answer {
  const { body } = request
  const unit = requireMinibarRoom(request, 'use')
  if ('productID' in body) {
    const { ID, title, price } = requireArticle(request.server.db, unit.quorlID, body.productID)
    insertCharges(request, unit, [{ articleID: ID, title, count: body.amount, price: price * body.amount }])
  } else {
    const { price, salesOutlet } = body
    insertCharges(request, unit, [{ title: '', count: 1, price: toHundredths(price), salesOutlet: salesOutlet || 1 }])
  }
  return { success: true }
}

/** Records that a minibar was refilled. */
function refillMinibar(request: FastifyRequest<{ Body: { unitID: Id }; Params: { minibarID: string } }>): Answer {
  const { db } = request.server
  const unit = requireMinibarRoom(request, 'use')
  db.transaction(() => {
    const minibar = db.get<{ ID: number }>(
      'UPDATE minibars SET fillTime = ? WHERE ID = ? AND unitID = ? RETURNING ID',
      unixNow(),
      Number(request.params.minibarID),
      unit.ID,
    )
    if (minibar) db.run('DELETE FROM minibarTaken WHERE minibarID = ?', minibar.ID)
  })
  return { success: true }
}

/** Routes for counting and charging what was taken from minibars. */
export function minibarChargeRoutes(app: FastifyInstance) {
  const { db } = app

  const ofRoom = { schema: { body: objectSchema<{ unitID: Id }>({ unitID: idSchema }) } }
  app.post('/minibar/searchMinibar', ofRoom, (request): RoomMinibars => {
    const unit = requireMinibarRoom(request, 'read')
    return { success: true, quorlID: unit.quorlID, unitName: unit.name, minibarList: minibarsOf(db, unit.ID) }
  })

  app.post('/minibar/listCharges', ofRoom, (request): Answer & { listMinibarCharges: MinibarCharge[] } => {
    const unit = requireMinibarRoom(request, 'read')
    return {
      success: true,
      listMinibarCharges: db.all(
        `SELECT ID, title, count, price / 100.0 AS price, salesOutlet, coalesce(userID, 0) AS userID, createTime
           FROM minibarCharges
           WHERE unitID = ? AND createTime > ? ORDER BY createTime DESC, ID DESC LIMIT 50`,
        unit.ID,
        unixNow() - 30 * secondsPerDay,
      ),
    }
  })

  app.post(
    '/minibar/bar/:minibarID/debitMinibarStock',
    {
      schema: {
        body: objectSchema<DebitRequest>(
          {
            minibarID: idSchema,
            unitID: idSchema,
            charges: { type: 'array', maxItems: 200, items: objectSchema({ articleID: idSchema, count }) },
          },
          { createTime: timeSchema },
        ),
      },
    },
    debitStock,
  )

  const price = { type: 'number', exclusiveMinimum: 0, maximum: 100_000 }
  app.post(
    '/minibar/charge',
    {
      schema: {
        body: {
          anyOf: [
            objectSchema({ unitID: idSchema, productID: idSchema, amount: count }, { createTime: timeSchema }),
            objectSchema(
              { unitID: idSchema, price },
              { createTime: timeSchema, salesOutlet: { type: 'integer', minimum: 0, maximum: 9999 } },
            ),
          ],
        },
      },
    },
    chargeRoom,
  )

  app.post('/minibar/resetMinibarStock/:minibarID', ofRoom, refillMinibar)
}
