import { setTimeout } from 'node:timers/promises'
import type { Database } from '../core/data/database.ts'
import { hearGuest, messageReached } from '../posts/handover/chat.ts'
import { played } from '../posts/handbook/import/wiki.ts'
import { NotDone, outside, type GuestMessage, type PartnerJob } from '../posts/handover/outside.ts'
import { playWiki } from './handbook/wiki.ts'

const answers = [
  'That is wonderful, thank you very much!',
  'You are so kind. See you tonight.',
  'One more thing: is there a place for our car?',
  'Perfect. The little one is asleep already.',
]

/**
 * Nobody outside stands behind the demo hotels: this is a guest who answers, a partner who does what is asked, and the
 * company's wiki.
 */
export function connectDemo(db: Database) {
  outside.messenger = { send: async message => void answer(db, message).catch(() => undefined) }
  outside.partners.set('reviewPartner', { run: work })
  played.wiki = playWiki(db)
}

const reads = 1500
const types = 1500

async function answer(db: Database, { ID, to }: GuestMessage) {
  // Whoever stops the server doesn't wait for a guest.
  const pause = (time: number) => setTimeout(time, undefined, { ref: false })
  const postID = db.get<{ ID: number }>("SELECT ID FROM posts WHERE options ->> '$.guest.address' = ?", to)!.ID
  await pause(reads)
  messageReached(db, ID, 'delivered')
  messageReached(db, ID, 'read')
  await pause(types)
  hearGuest(db, postID, answers[ID % answers.length]!)
}

async function work({ action, fields }: PartnerJob): Promise<string[]> {
  await setTimeout(2000, undefined, { ref: false })
  if (action === 'answer') return ['<p>Your answer stands below the review:</p>', String(fields.answer)]
  if (action === 'thank') return ['<p>The guest has been thanked in the name of the hotel.</p>']
  throw new NotDone('<p>We have read the review once more. It keeps to our rules, so it stays.</p>')
}
