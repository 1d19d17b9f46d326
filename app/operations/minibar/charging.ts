import { waitingChanges } from '@/core/waiting/waitingChanges.ts'
import { sameId } from '@/core/text.ts'
import { lang } from '@/i18n/lang.ts'
import type { Id } from '@api/common.ts'
import type { ChargeRequest, DebitRequest, RoomMinibar } from '@api/operations/minibar.ts'
import { chargesOf, type Taken } from './takenArticles.ts'

type Without<Request> = Request extends unknown ? Omit<Request, 'createTime'> : never

/** What its page shows of it until it is booked. */
export const minibarIn = (unitID: Id) => `minibar ${unitID}`

/** It counts from now on, also where there is no connection. */
function add(path: string, body: Without<DebitRequest | ChargeRequest>, title: string) {
  waitingChanges.add({
    path: `minibar/${path}`,
    body,
    title,
    about: minibarIn(body.unitID),
  })
}

/** Pieces that somebody has taken here although the server doesn't know of it yet. */
export const waitingPieces = ({ ID, unitID }: RoomMinibar, articleID: Id): number =>
  waitingChanges.waiting
    .filter(({ about }) => about === minibarIn(unitID))
    .flatMap(({ body }) => {
      const { minibarID, charges = [] } = body as Partial<DebitRequest>
      return sameId(minibarID, ID) ? charges.filter(one => sameId(one.articleID, articleID)) : []
    })
    .reduce((sum, { count }) => sum + count, 0)

/** `room` is what it is called. */
export const chargeOther = (request: Without<ChargeRequest>, room: string, what: string) =>
  add('charge', request, lang.labelled(room, what))

export function chargeTaken(bar: RoomMinibar, room: string, taken: Taken) {
  const { ID: minibarID, unitID, articles } = bar
  const charges = chargesOf(bar, taken)
  if (!charges.length) return
  const nameOf = (ID: Id) => articles.find(one => one.ID === ID)?.title
  const what = lang.list(charges.map(({ articleID, count }) => `${count} ${nameOf(articleID)}`))
  add(`bar/${minibarID}/debitMinibarStock`, { minibarID, unitID, charges }, lang.labelled(room, what))
}
