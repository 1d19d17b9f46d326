import type { DeliveryStatus, MessengerInformation } from '../../../api/entries/comments.ts'
import type { FastifyInstance } from 'fastify'
import { omitNulls, type Database } from '../../core/data/database.ts'
import { quorlOptions } from '../../core/org/people.ts'
import { productsOf } from '../../core/org/tools.ts'
import { everyMinute } from '../../core/time/everyMinute.ts'
import { secondsPerDay, unixNow } from '../../core/time/time.ts'
import type { CommentRow } from '../../entries/commentRows.ts'
import type { Guest } from '../../entries/entry.ts'
import { findEntry } from '../../entries/entryKinds.ts'
import { findPool } from '../../entries/files/attachments.ts'
import { requestAction, resolveActionRequests, notify } from '../../entries/notifications/notify.ts'
import { notifiedUsers } from '../../entries/readers.ts'
import { excerpt, plainText } from '../../entries/richText.ts'
import { recipientsOf } from '../records.ts'
import { optionsOf, postRow, type PostHeader, type PostRow } from '../rows.ts'
import {
  withTimeout,
  FinalRejection,
  externalSystems,
  type GuestMessage,
  type HandoverOptions,
} from './partnerConnectors.ts'

const guestOptions = (post: PostHeader) => (optionsOf(post) as HandoverOptions).guest

/** Returns the guest of a handover. All guests of a hotel share the ID of one user, who isn't a member. */
export function guestOf(db: Database, post: PostHeader): Guest | undefined {
  const { name, picture } = guestOptions(post) ?? {}
  const { facebookUser } = quorlOptions(db, post.quorlID)
  return name && facebookUser ? { userID: Number(facebookUser), name, image: picture } : undefined
}

export const mayChat = (db: Database, post: PostHeader): boolean =>
  Boolean(externalSystems.messenger && guestOptions(post)) && productsOf(db, post.quorlID).includes('facebookBot')

const chatThreadID = (db: Database, postID: number) =>
  db.get<{ ID: number }>(
    "SELECT ID FROM commentThreads WHERE kind = 'handover' AND entryID = ? AND type = 'BOT'",
    postID,
  )?.ID

/** Returns the names and pictures that the guest chat shows, and the delivery status of its messages. */
export function messengerInformation(db: Database, post: PostRow): MessengerInformation {
  const { name, logo } = db.get<{ name: string; logo: string | null }>(
    'SELECT name, logo FROM quorls WHERE ID = ?',
    post.quorlID,
  )!
  const guest = guestOptions(post)
  const messages = db.all<DeliveryStatus & { commentID: number }>(
    'SELECT guestMessages.* FROM guestMessages JOIN comments ON comments.ID = commentID WHERE threadID = ?',
    chatThreadID(db, post.ID) ?? 0,
  )
  const canReply = mayChat(db, post)
  return {
    hotelName: name,
    hotelPic: logo ? `/${logo}` : undefined,
    userName: guest?.name,
    userPicture: guest?.picture || undefined,
    commentStatus: Object.fromEntries(messages.map(({ commentID, ...status }) => [commentID, omitNulls(status)])),
    deactivateCommentBox: canReply ? undefined : true,
    deactivationReason: canReply ? undefined : 'disconnected',
  }
}

/** For each database, the function that sends the queued messages of a handover. */
const senders = new WeakMap<Database, (postID: number) => void>()

/**
 * Queues a message to the guest, which is sent after the transaction. Call this in the transaction that writes the
 * message.
 */
export function sendToGuest(db: Database, post: PostRow, comment: CommentRow) {
  if (comment.threadID !== chatThreadID(db, post.ID)) return
  db.run('INSERT INTO guestMessages (commentID) VALUES (?)', comment.ID)
  setImmediate(() => senders.get(db)?.(post.ID))
}

const queuedSql = `guestMessages JOIN comments ON comments.ID = commentID JOIN commentThreads ON commentThreads.ID = threadID
  WHERE sent IS NULL AND error IS NULL`

const nextQueuedMessage = (db: Database, postID: number) =>
  db.get<CommentRow>(`SELECT comments.* FROM ${queuedSql} AND entryID = ? ORDER BY comments.ID LIMIT 1`, postID)

/**
 * Sends a message to a guest. Returns true if nothing more has to be done for it: it was sent, or has failed for good.
 */
async function send(db: Database, postID: number, comment: CommentRow): Promise<boolean> {
  const { ID, text, contentType, createTime, writtenTime } = comment
  // Don't send a message that has been queued for a day: its text may be outdated, and the guest no longer expects it.
  const isOutdated = (writtenTime ?? createTime) < unixNow() - secondsPerDay
  if (isOutdated) return markFailed(db, postID, comment)
  const post = postRow(db, postID)!
  const pool = findPool(db, { kind: 'handover', ID: postID, dayID: 0 }, `comment/${ID}`)
  const files = db.all<GuestMessage['files'][number]>(
    'SELECT file, title, mimeType FROM attachments WHERE poolID = ? AND file IS NOT NULL',
    pool?.ID ?? 0,
  )
  try {
    const delivery = externalSystems.messenger!.send({
      ID,
      to: guestOptions(post)!.address,
      text: contentType === 'text/html' ? plainText(text) : text,
      files,
    })
    // A confirmation that arrives after the timeout is stored, too.
    await withTimeout(delivery.then(() => messageReached(db, ID, 'sent')))
    return true
  } catch (error) {
    // After any other error, the message is sent again later.
    if (error instanceof FinalRejection) return markFailed(db, postID, comment)
    return false
  }
}

/** Marks a message as failed, and notifies its author, who believes that the guest has got it. */
function markFailed(db: Database, postID: number, { ID: commentID, createrID: userID, text }: CommentRow): true {
  const entry = findEntry(db, { kind: 'handover', ID: postID, dayID: 0 })
  db.transaction(() => {
    // An earlier attempt may have reached the guest meanwhile.
    const { changes } = db.run(
      'UPDATE guestMessages SET error = ? WHERE commentID = ? AND sent IS NULL',
      unixNow(),
      commentID,
    )
    if (!entry || !changes) return
    requestAction(db, { entry, action: 'unsent', userID, text: excerpt(text), commentID }, [userID])
  })
  return true
}

/** Sends the messages of the staff to guests: one after the other for each guest, independently of other guests. */
export function guestChatRoutes(app: FastifyInstance) {
  const { db } = app
  /** Handovers for which a message is being sent. */
  const busyPosts = new Set<number>()

  /** Sends the queued messages of a handover in order. */
  async function sendAll(postID: number) {
    if (!externalSystems.messenger || busyPosts.has(postID)) return
    busyPosts.add(postID)
    try {
      let message = nextQueuedMessage(db, postID)
      while (message) {
        const isDone = await send(db, postID, message)
        // Try again in a minute. Later messages wait, so that the guest gets them in order.
        if (!isDone) return
        message = nextQueuedMessage(db, postID)
      }
    } finally {
      busyPosts.delete(postID)
    }
  }

  const sendInBackground = (postID: number) =>
    void sendAll(postID).catch(err => app.log.error({ err }, 'Messages to a guest could not be sent'))
  senders.set(db, sendInBackground)
  everyMinute(app, 'Sending messages to guests', () => {
    const posts = db.all<{ postID: number }>(`SELECT DISTINCT entryID AS postID FROM ${queuedSql}`)
    for (const { postID } of posts) sendInBackground(postID)
  })
}

/**
 * Call this when the messenger reports that a message has arrived or was read, even if sending it has failed or timed
 * out.
 */
export const messageReached = (db: Database, commentID: number, step: 'sent' | 'delivered' | 'read') =>
  db.transaction(() => {
    db.run(
      `UPDATE guestMessages SET ${step} = coalesce(${step}, ?1), sent = coalesce(sent, ?1), error = NULL WHERE commentID = ?2`,
      unixNow(),
      commentID,
    )
    const post = db.get<{ ID: number }>(
      'SELECT entryID AS ID FROM comments JOIN commentThreads ON commentThreads.ID = threadID WHERE comments.ID = ?',
      commentID,
    )
    if (post) resolveActionRequests(db, { kind: 'handover', dayID: 0, ...post }, { actions: ['unsent'], commentID })
  })

/** Call this when the messenger delivers a message from a guest. */
export function receiveGuestMessage(db: Database, postID: number, text: string) {
  const post = postRow(db, postID)!
  const guest = guestOf(db, post)!
  db.transaction(() => {
    const commentID = db.insert('comments', {
      threadID: chatThreadID(db, postID)!,
      createrID: guest.userID,
      text,
      contentType: 'text/plain',
      createTime: unixNow(),
    })
    db.run('UPDATE posts SET lastAction = ? WHERE ID = ?', unixNow(), postID)
    const entry = findEntry(db, { kind: 'handover', ID: postID, dayID: 0 })!
    const recipients = [...recipientsOf(db, post), ...notifiedUsers(db, entry)]
    notify(db, { entry, action: 'comment', userID: guest.userID, text: excerpt(text), commentID }, recipients)
  })
}
