/*
 * Stands in for the outside world of the demo hotels, so that chats and partner jobs get answers
 * without a network. `connectDemo` puts its own functions into the shared connector objects, and
 * from then on the normal code calls them. A sent message starts a small timed sequence in the
 * background: delivered, read, then a reply. A partner job instead keeps its caller waiting and
 * ends in a result or a rejection. The imported `setTimeout` is the promise version, which takes
 * the delay first and no callback.
 */
import { setTimeout } from 'node:timers/promises'
import type { Database } from '../core/data/database.ts'
import { receiveGuestMessage, messageReached } from '../posts/handover/chat.ts'
import { simulated } from '../posts/handbook/import/wiki.ts'
import {
  FinalRejection,
  externalSystems,
  type GuestMessage,
  type PartnerJob,
} from '../posts/handover/partnerConnectors.ts'
import { simulateWiki } from './handbook/wiki.ts'

/**
 * Picked by message ID, so the order matters only for which reply follows which. Texts can be
 * added freely, since the length is read at run time, but the list must not be empty.
 */
const guestReplies = [
  'That is wonderful, thank you very much!',
  'You are so kind. See you tonight.',
  'One more thing: is there a place for our car?',
  'Perfect. The little one is asleep already.',
]

/**
 * Simulates the external systems of the demo hotels: a guest who replies, a partner who carries out actions, and the
 * wiki of the company.
 */
export function connectDemo(db: Database) {
  // `void` drops the promise, so sending finishes at once and does not wait the three seconds
  // until the reply. The `catch` is needed because nobody awaits the sequence: a failure, such as
  // a post deleted in the meantime, would otherwise be an unhandled rejection, which ends a Node
  // process by default.
  externalSystems.messenger = { send: async message => void replyAsGuest(db, message).catch(() => undefined) }
  // Registered under a fixed key, so only jobs for the partner with exactly this name end up here.
  externalSystems.partners.set('reviewPartner', { run: runPartnerAction })
  simulated.wiki = simulateWiki(db)
}

/**
 * Counted from sending. Both the delivered and the read status are reported after this time.
 */
const readDelayMs = 1500
/**
 * Counted from the read status, so the reply arrives about 3000 milliseconds after sending.
 */
const typeDelayMs = 1500

/**
 * Plays the guest for one message: `ID` is the message whose status changes, `to` the address that
 * leads to the post.
 */
async function replyAsGuest(db: Database, { ID, to }: GuestMessage) {
  // Pending timers must not keep the server from stopping.
  const wait = (time: number) => setTimeout(time, undefined, { ref: false })
  // Finds the conversation by the guest's address inside the JSON of the post's options. This runs
  // before the first wait. Without a matching post the access to `ID` throws, so neither a status
  // nor a reply follows, and `connectDemo` swallows the error.
  const postID = db.get<{ ID: number }>("SELECT ID FROM posts WHERE options ->> '$.guest.address' = ?", to)!.ID
  await wait(readDelayMs)
  // Both steps are reported one after the other without a pause, delivered first, as a message
  // cannot be read before it has arrived.
  messageReached(db, ID, 'delivered')
  messageReached(db, ID, 'read')
  await wait(typeDelayMs)
  // The remainder keeps the index within the list: with four replies, message 7 gets index 3, the
  // last one, and message 8 starts again at index 0. The same message ID therefore gives the same
  // reply each time.
  receiveGuestMessage(db, postID, guestReplies[ID % guestReplies.length]!)
}

/**
 * Returns the result as a list of HTML paragraphs, or rejects. Unlike the guest's reply, errors
 * are not caught here, so they reach whoever runs the job.
 */
async function runPartnerAction({ action, fields }: PartnerJob): Promise<string[]> {
  // Two seconds pass before any outcome, also before a rejection. The timer does not keep the
  // process alive, so on shutdown the job may end without a result.
  await setTimeout(2000, undefined, { ref: false })
  // The answer is repeated as its own item after the introduction. `String` turns the field into
  // text, whatever type it has, to match the promised `string[]`.
  if (action === 'answer') return ['<p>Your answer stands below the review:</p>', String(fields.answer)]
  if (action === 'thank') return ['<p>The guest has been thanked in the name of the hotel.</p>']
  // Reached by each action other than `answer` and `thank`, so a new action is refused until it
  // gets a branch above. The message is HTML, like the successful results.
  throw new FinalRejection('<p>We have read the review once more. It keeps to our rules, so it stays.</p>')
}
