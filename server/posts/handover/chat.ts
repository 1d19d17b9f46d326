import type { DeliveryStatus, MessengerInformation } from '../../../api/entries/comments.ts'
import type { FastifyInstance } from 'fastify'
import { known, type Database } from '../../core/data/database.ts'
import { quorlOptions } from '../../core/house/people.ts'
import { productsOf } from '../../core/house/tools.ts'
import { everyMinute } from '../../core/time/everyMinute.ts'
import { day, unixNow } from '../../core/time/time.ts'
import type { CommentRow } from '../../entries/commentRows.ts'
import type { Guest } from '../../entries/entry.ts'
import { findEntry } from '../../entries/entryKinds.ts'
import { findPool } from '../../entries/files/attachments.ts'
import { ask, askNoLonger, notify } from '../../entries/telling/happenings.ts'
import { followersOf } from '../../entries/readers.ts'
import { excerpt, plainText } from '../../entries/richText.ts'
import { recipientsOf } from '../records.ts'
import { optionsOf, postRow, type PostHead, type PostRow } from '../rows.ts'
import { inTime, NotDone, outside, type GuestMessage, type HandoverOptions } from './outside.ts'

const guestOptions = (post: PostHead) => (optionsOf(post) as HandoverOptions).guest

/** All guests of a quorl write under the number of one person, who is no member. */
export function guestOf(db: Database, post: PostHead): Guest | undefined {
  const { name, picture } = guestOptions(post) ?? {}
  const { facebookUser } = quorlOptions(db, post.quorlID)
  return name && facebookUser ? { userID: Number(facebookUser), name, image: picture } : undefined
}

export const mayChat = (db: Database, post: PostHead): boolean =>
  Boolean(outside.messenger && guestOptions(post)) && productsOf(db, post.quorlID).includes('facebookBot')

const threadID = (db: Database, postID: number) =>
  db.get<{ ID: number }>(
    "SELECT ID FROM commentThreads WHERE kind = 'handover' AND entryID = ? AND type = 'BOT'",
    postID,
  )?.ID

/** What the chat shows besides its messages. */
export function messengerInformation(db: Database, post: PostRow): MessengerInformation {
  const { name, logo } = db.get<{ name: string; logo: string | null }>(
    'SELECT name, logo FROM quorls WHERE ID = ?',
    post.quorlID,
  )!
  const guest = guestOptions(post)
  const messages = db.all<DeliveryStatus & { commentID: number }>(
    'SELECT guestMessages.* FROM guestMessages JOIN comments ON comments.ID = commentID WHERE threadID = ?',
    threadID(db, post.ID) ?? 0,
  )
  return {
    hotelName: name,
    ...(logo && { hotelPic: `/${logo}` }),
    userName: guest?.name,
    ...(guest?.picture && { userPicture: guest.picture }),
    commentStatus: Object.fromEntries(messages.map(({ commentID, ...status }) => [commentID, known(status)])),
    ...(!mayChat(db, post) && { deactivateCommentBox: true, deactivationReason: 'disconnected' }),
  }
}

/** By their database: what sends the messages that wait in the chat of a handover. */
const senders = new WeakMap<Database, (postID: number) => void>()

/** A message to the guest goes out as soon as it is safe. To be called in the transaction that writes it. */
export function sendToGuest(db: Database, post: PostRow, comment: CommentRow) {
  if (comment.threadID !== threadID(db, post.ID)) return
  db.run('INSERT INTO guestMessages (commentID) VALUES (?)', comment.ID)
  setImmediate(() => senders.get(db)?.(post.ID))
}

const waiting = `guestMessages JOIN comments ON comments.ID = commentID JOIN commentThreads ON commentThreads.ID = threadID
  WHERE sent IS NULL AND error IS NULL`

/** Takes the staff's messages to the guests: to each one by one, whatever becomes of those to others. */
export function guestChats(app: FastifyInstance) {
  const { db } = app
  /** Handovers with a message on its way. */
  const underWay = new Set<number>()

  const nextIn = (postID: number) =>
    db.get<CommentRow>(`SELECT comments.* FROM ${waiting} AND entryID = ? ORDER BY comments.ID LIMIT 1`, postID)

  /** What was written later must not arrive first. */
  async function sendAll(postID: number) {
    if (!outside.messenger || underWay.has(postID)) return
    underWay.add(postID)
    try {
      for (let next = nextIn(postID); next; next = nextIn(postID)) if (!(await send(postID, next))) return
    } finally {
      underWay.delete(postID)
    }
  }

  /** Tells whether it is over with this message. */
  async function send(postID: number, comment: CommentRow): Promise<boolean> {
    const { ID, text, contentType, createTime, writtenTime } = comment
    // By now it may be wrong, and nobody waits for it any more.
    if ((writtenTime ?? createTime) < unixNow() - day) return giveUp(postID, comment)
    const post = postRow(db, postID)!
    const pool = findPool(db, { kind: 'handover', ID: postID, dayID: 0 }, `comment/${ID}`)
    const files = db.all<GuestMessage['files'][number]>(
      'SELECT file, title, mimeType FROM attachments WHERE poolID = ? AND file IS NOT NULL',
      pool?.ID ?? 0,
    )
    try {
      const sent = outside.messenger!.send({
        ID,
        to: guestOptions(post)!.address,
        text: contentType === 'text/html' ? plainText(text) : text,
        files,
      })
      await inTime(sent.then(() => messageReached(db, ID, 'sent')))
      return true
    } catch (error) {
      return error instanceof NotDone && giveUp(postID, comment)
    }
  }

  /** Its author has left the chat long ago, and takes the guest for answered. */
  function giveUp(postID: number, { ID: commentID, createrID: userID, text }: CommentRow): true {
    const entry = findEntry(db, { kind: 'handover', ID: postID, dayID: 0 })
    db.transaction(() => {
      // An earlier attempt may have reached the guest meanwhile.
      const { changes } = db.run(
        'UPDATE guestMessages SET error = ? WHERE commentID = ? AND sent IS NULL',
        unixNow(),
        commentID,
      )
      if (entry && changes) ask(db, { entry, action: 'unsent', userID, text: excerpt(text), commentID }, [userID])
    })
    return true
  }

  const look = (postID: number) =>
    void sendAll(postID).catch(err => app.log.error({ err }, 'Messages to a guest could not be sent'))
  senders.set(db, look)
  everyMinute(app, 'Messages to guests', () => {
    for (const { postID } of db.all<{ postID: number }>(`SELECT DISTINCT entryID AS postID FROM ${waiting}`))
      look(postID)
  })
}

/** The messenger tells that a message has arrived, or was read: also of one for which it gave no answer, or too late. */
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
    if (post) askNoLonger(db, { kind: 'handover', dayID: 0, ...post }, { actions: ['unsent'], commentID })
  })

/** The messenger brings what a guest has written. */
export function hearGuest(db: Database, postID: number, text: string) {
  const post = postRow(db, postID)!
  const guest = guestOf(db, post)!
  db.transaction(() => {
    const commentID = db.insert('comments', {
      threadID: threadID(db, postID)!,
      createrID: guest.userID,
      text,
      contentType: 'text/plain',
      createTime: unixNow(),
    })
    db.run('UPDATE posts SET lastAction = ? WHERE ID = ?', unixNow(), postID)
    const entry = findEntry(db, { kind: 'handover', ID: postID, dayID: 0 })!
    const told = [...recipientsOf(db, post), ...followersOf(db, entry)]
    notify(db, { entry, action: 'comment', userID: guest.userID, text: excerpt(text), commentID }, told)
  })
}
