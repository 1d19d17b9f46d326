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
export function pendingPieces({ ID, unitID }: RoomMinibar, articleID: Id): number {
  let count = 0
  for (const { about, body } of pendingChanges.pending) {
    if (about !== minibarKey(unitID)) continue
    // Charges for things that aren't in the minibar have neither of these fields.
    const { minibarID, charges = [] } = body as Partial<DebitRequest>
    if (!sameId(minibarID, ID)) continue
    for (const charge of charges) if (sameId(charge.articleID, articleID)) count += charge.count
  }
  return count
}

/** Charges something that isn't in the minibar. `description` is shown until the server has confirmed the charge. */
export const chargeOther = (request: Without<ChargeRequest>, roomName: string, description: string) =>
  queueCharge('charge', request, lang.labelled(roomName, description))

/** Charges what was taken from a minibar, if anything. */
export function chargeArticles(bar: RoomMinibar, roomName: string, counts: ArticleCounts) {
  const { ID: minibarID, unitID, articles } = bar
  const charges = chargesOf(bar, counts)
  if (!charges.length) return
  const nameOf = (articleID: Id) => articles.find(article => article.ID === articleID)?.title
  const description = lang.list(charges.map(({ articleID, count }) => `${count} ${nameOf(articleID)}`))
  const path = `bar/${minibarID}/debitMinibarStock`
  queueCharge(path, { minibarID, unitID, charges }, lang.labelled(roomName, description))
}
