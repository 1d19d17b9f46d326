import { pendingChanges } from '@/core/offline/pendingChanges.ts'
import { sameId } from '@/core/text.ts'
import { lang } from '@/i18n/lang.ts'
import type { Id } from '@api/common.ts'
import type { ChargeRequest, DebitRequest, RoomMinibar } from '@api/operations/minibar.ts'
import { chargesOf, type ArticleCounts } from './articleCounts.ts'

type Without<Request> = Request extends unknown ? Omit<Request, 'createTime'> : never

/** Key of a room's queued charges. The minibar page shows them until the server has confirmed them. */
export const minibarKey = (unitID: Id) => `minibar ${unitID}`

/** Queues a minibar charge, so that it works offline. It is recorded with the time of the tap. */
function queueCharge(path: string, body: Without<DebitRequest | ChargeRequest>, title: string) {
  pendingChanges.add({
    path: `minibar/${path}`,
    body,
    title,
    about: minibarKey(body.unitID),
  })
}

/** Returns the number of pieces in charges that are still queued on this device. */
export const pendingPieces = ({ ID, unitID }: RoomMinibar, articleID: Id): number =>
  pendingChanges.pending
    .filter(({ about }) => about === minibarKey(unitID))
    .flatMap(({ body }) => {
      const { minibarID, charges = [] } = body as Partial<DebitRequest>
      return sameId(minibarID, ID) ? charges.filter(one => sameId(one.articleID, articleID)) : []
    })
    .reduce((sum, { count }) => sum + count, 0)

export const chargeOther = (request: Without<ChargeRequest>, roomName: string, what: string) =>
  queueCharge('charge', request, lang.labelled(roomName, what))

export function chargeArticles(bar: RoomMinibar, roomName: string, taken: ArticleCounts) {
  const { ID: minibarID, unitID, articles } = bar
  const charges = chargesOf(bar, taken)
  if (!charges.length) return
  const nameOf = (ID: Id) => articles.find(one => one.ID === ID)?.title
  const what = lang.list(charges.map(({ articleID, count }) => `${count} ${nameOf(articleID)}`))
  queueCharge(`bar/${minibarID}/debitMinibarStock`, { minibarID, unitID, charges }, lang.labelled(roomName, what))
}
