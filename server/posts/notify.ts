import type { FastifyInstance } from 'fastify'
import { createBackgroundLoop } from '../core/concurrency/backgroundLoop.ts'
import type { Database } from '../core/data/database.ts'
import { everyMinute } from '../core/time/everyMinute.ts'
import { secondsPerDay, unixNow } from '../core/time/time.ts'
import { notifyRemoved } from '../entries/notifications/tombstones.ts'
import { recordActivity, requestAction, notify } from '../entries/notifications/notify.ts'
import { beginning } from '../entries/richText.ts'
import { postEntry } from './postKind.ts'
import { recipientsOf } from './records.ts'
import { mayReadPostSql, isAddressedToSql } from './rights.ts'
import { postInList, type PostRow } from './rows.ts'

type PostAction = 'create' | 'edit'

/**
 * Records that a post was published or changed. Unless `isSilent` is set, this also queues the notifications of its
 * recipients. Call this in the transaction that makes the change.
 */
export function recordPostActivity(
  db: Database,
  post: PostRow,
  userID: number,
  action: PostAction,
  { isSilent = false } = {},
) {
  recordActivity(db, { entry: postEntry(db, post), userID, action, text: beginning(post.text) })
  if (isSilent) return
  // If notifications are queued already, nothing has to be added: they contain the text as it is when they are sent.
  db.run('INSERT OR IGNORE INTO postsBeingTold (postID, publisherID, action) VALUES (?, ?, ?)', post.ID, userID, action)
}

/** Notifies users that a post was published or changed. */
function notifyUsers(db: Database, post: PostRow, userID: number, people: number[], action: PostAction) {
  const entryActivity = { entry: postEntry(db, post), userID, action, text: beginning(post.text) }
  // Recipients have to act on a new handover. Everything else is only for their information.
  if (action === 'create' && post.kind === 'handover') requestAction(db, entryActivity, people)
  else notify(db, entryActivity, people)
}

/** Notifies the recipients who were added to a post, as if the post was new. */
export function notifyNewRecipients(db: Database, post: PostRow, userID: number, previousRecipients: number[]) {
  const knownRecipients = new Set(previousRecipients)
  const newRecipients = recipientsOf(db, post).filter(ID => !knownRecipients.has(ID))
  notifyUsers(db, post, userID, newRecipients, 'create')
}

/**
 * Notifies the author that a post was deleted, and also the others responsible for it if it was still current. Call
 * this before deleting the post.
 */
export function notifyDeletion(db: Database, post: PostRow, userID: number) {
  const now = unixNow()
  const hasEnded = post.endTime !== null && post.endTime <= now
  const isOld = post.createTime < now - 7 * secondsPerDay
  const entry = postEntry(db, post)
  const people = hasEnded || isOld ? [post.createrID] : entry.getParticipants()
  notifyRemoved(db, entry, 'delete', userID, people)
}

/** Notifies the recipients of scheduled posts that are due. */
export function notifyPublished(db: Database) {
  const due = db.all<PostRow>('SELECT * FROM posts WHERE isTold = 0 AND createTime <= ?', unixNow())
  for (const post of due) {
    db.transaction(() => {
      db.run('UPDATE posts SET isTold = 1 WHERE ID = ?', post.ID)
      recordPostActivity(db, post, post.createrID, 'create')
    })
  }
}

/** How many users are notified at a time, which takes a few milliseconds. */
const batchSize = 200

const mayReadSql = mayReadPostSql.replaceAll('$reader', 'person.userID')

/** Returns the next recipients who may read the post, ordered by their ID. */
const nextReaders = (db: Database, postID: number, toldUntil: number) =>
  db
    .find<{ userID: number }>(
      `SELECT person.userID FROM posts JOIN memberships AS person ON person.quorlID = posts.quorlID
       WHERE posts.ID = $postID AND person.userID > $toldUntil AND ${isAddressedToSql('person.userID')} AND ${mayReadSql}
       ORDER BY person.userID LIMIT ${batchSize}`,
      { postID, toldUntil },
    )
    .map(({ userID }) => userID)

/** Returns the recipients who were added with the last change. They have already been notified that the post exists. */
const addedRecipients = (db: Database, { kind, ID }: PostRow): number[] =>
  db
    .all<{ userID: number }>(
      `SELECT userID FROM notifications
       WHERE kind = ?1 AND entryID = ?2 AND dayID = 0 AND action = 'create' AND isOpen = 1 AND timestamp >= (
         SELECT max(timestamp) FROM activities WHERE kind = ?1 AND entryID = ?2 AND dayID = 0 AND action = 'edit')`,
      kind,
      ID,
    )
    .map(({ userID }) => userID)

/** A post whose recipients are being notified, in the order of their IDs. */
interface QueuedPost {
  postID: number
  publisherID: number
  /** The last user who was notified, or 0. */
  toldUntil: number
  action: PostAction
}

/**
 * Returns the post to continue with: the one of which the fewest users were notified, so that a message to one user
 * needn't wait for one to a large group.
 */
const nextQueuedPost = (db: Database) =>
  db.get<QueuedPost>(
    `SELECT postID, publisherID, toldUntil, action FROM postsBeingTold CROSS JOIN posts ON posts.ID = postID
     WHERE createTime <= ? ORDER BY toldUntil LIMIT 1`,
    unixNow(),
  )

/** Notifies the next batch of a post's recipients. Returns false if that couldn't be stored. */
const notifyNextBatch = (db: Database, { postID, publisherID, toldUntil, action }: QueuedPost): boolean =>
  db.tryToWrite(() =>
    db.transaction(() => {
      const post = postInList(db, postID)!
      const batch = nextReaders(db, postID, toldUntil)
      const alreadyNotified = action === 'edit' ? addedRecipients(db, post) : []
      const recipients = batch.filter(ID => !alreadyNotified.includes(ID))
      notifyUsers(db, post, publisherID, recipients, action)

      const isLastBatch = batch.length < batchSize
      if (isLastBatch) db.run('DELETE FROM postsBeingTold WHERE postID = ?', postID)
      else db.run('UPDATE postsBeingTold SET toldUntil = ? WHERE postID = ?', batch.at(-1)!, postID)
    }),
  )

/**
 * Notifies the recipients of posts after the author has got the response. Works in batches, so that other requests are
 * served in between, and continues after a restart.
 */
export function startPostNotifications(app: FastifyInstance, tellPhones: () => void) {
  const { db } = app
  let isClosing = false
  const notifyRemaining = createBackgroundLoop(app, 'Notifying readers of a post', () => {
    tellPhones()
    const post = nextQueuedPost(db)
    return post ? notifyNextBatch(db, post) : false
  })

  app.addHook('onResponse', async () => {
    if (isClosing) return
    const post = nextQueuedPost(db)
    // If some recipients were notified already, the background loop continues with the others.
    if (!post || post.toldUntil) return
    if (notifyNextBatch(db, post)) void notifyRemaining()
  })
  everyMinute(app, 'Notifying readers of scheduled posts', () => {
    notifyPublished(db)
    void notifyRemaining()
  })
  app.addHook('preClose', async () => {
    isClosing = true
  })
}
