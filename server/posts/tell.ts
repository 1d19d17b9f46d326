import type { FastifyInstance } from 'fastify'
import { inSteps } from '../core/aside/inSteps.ts'
import type { Database } from '../core/data/database.ts'
import { everyMinute } from '../core/time/everyMinute.ts'
import { day, unixNow } from '../core/time/time.ts'
import { tellOfEnd } from '../entries/notifications/gone.ts'
import { activity, ask, notify } from '../entries/telling/happenings.ts'
import { beginning } from '../entries/richText.ts'
import { postEntry } from './postKind.ts'
import { recipientsOf } from './records.ts'
import { mayReadPost, reaches } from './rights.ts'
import { postInList, type PostRow } from './rows.ts'

/**
 * Writes into the stream that a post is there or has changed. Of a new one its recipients hear soon after. To be called in
 * the transaction that makes it true.
 */
export function tellOfPost(db: Database, post: PostRow, userID: number, action: Told, isSilent = false) {
  activity(db, { entry: postEntry(db, post), userID, action, text: beginning(post.text) })
  // Whoever hasn't heard of it yet hears of it as it is now.
  if (!isSilent)
    db.run(
      'INSERT OR IGNORE INTO postsBeingTold (postID, publisherID, action) VALUES (?, ?, ?)',
      post.ID,
      userID,
      action,
    )
}

type Told = 'create' | 'edit'

/** A new handover is for whom it names; all else is there to be read. */
const tellPeople = (db: Database, post: PostRow, userID: number, people: number[], action: Told = 'create') =>
  (action === 'create' && post.kind === 'handover' ? ask : notify)(
    db,
    { entry: postEntry(db, post), userID, action, text: beginning(post.text) },
    people,
  )

/** Those who are addressed only since the last change hear of it as the others did when it was new. */
export function tellAdded(db: Database, post: PostRow, userID: number, former: number[]) {
  const known = new Set(former)
  tellPeople(
    db,
    post,
    userID,
    recipientsOf(db, post).filter(ID => !known.has(ID)),
  )
}

/** It goes. Whoever looks after it hears so, as long as it holds; its author always does. To be called before. */
export function tellOfDeletion(db: Database, post: PostRow, userID: number) {
  const now = unixNow()
  const isOver = (post.endTime ?? now + 1) <= now || post.createTime < now - 7 * day
  const entry = postEntry(db, post)
  tellOfEnd(db, entry, 'delete', userID, isOver ? [post.createrID] : entry.takesPart())
}

/** Tells of posts whose time to be published has come. */
export function tellOfPublished(db: Database) {
  const due = db.all<PostRow>('SELECT * FROM posts WHERE isTold = 0 AND createTime <= ?', unixNow())
  for (const post of due) {
    db.transaction(() => {
      db.run('UPDATE posts SET isTold = 1 WHERE ID = ?', post.ID)
      tellOfPost(db, post, post.createrID, 'create')
    })
  }
}

/** So many hear of a post within a few milliseconds. */
const atOnce = 200

const mayReadIt = mayReadPost.replaceAll('$reader', 'person.userID')

/** The next ones whom a post is addressed to and who may read it, as they are now. */
const nextReaders = (db: Database, postID: number, toldUntil: number) =>
  db
    .find<{ userID: number }>(
      `SELECT person.userID FROM posts JOIN memberships AS person ON person.quorlID = posts.quorlID
       WHERE posts.ID = $postID AND person.userID > $toldUntil AND ${reaches('person.userID')} AND ${mayReadIt}
       ORDER BY person.userID LIMIT ${atOnce}`,
      { postID, toldUntil },
    )
    .map(({ userID }) => userID)

/** Who is addressed only since its last change has heard that it is there. */
const addedWith = (db: Database, { kind, ID }: PostRow): number[] =>
  db
    .all<{ userID: number }>(
      `SELECT userID FROM notifications
       WHERE kind = ?1 AND entryID = ?2 AND dayID = 0 AND action = 'create' AND isOpen = 1 AND timestamp >= (
         SELECT max(timestamp) FROM activities WHERE kind = ?1 AND entryID = ?2 AND dayID = 0 AND action = 'edit')`,
      kind,
      ID,
    )
    .map(({ userID }) => userID)

/** Lets some more people know of a new post, or of one that nobody has heard of. Tells whether there was one. */
function tellSome(db: Database, isUnheard = false): boolean {
  // The one that has come least far is first, so that a single person needn't wait until a whole group has heard.
  const next = db.get<{ postID: number; publisherID: number; toldUntil: number; action: Told }>(
    `SELECT postID, publisherID, toldUntil, action FROM postsBeingTold CROSS JOIN posts ON posts.ID = postID
     WHERE createTime <= ? ORDER BY toldUntil LIMIT 1`,
    unixNow(),
  )
  if (!next || (isUnheard && next.toldUntil)) return false
  const { publisherID, toldUntil, action } = next
  return db.whenPossible(() =>
    db.transaction(() => {
      const post = postInList(db, next.postID)!
      const readers = nextReaders(db, post.ID, toldUntil)
      const newcomers = action === 'edit' ? addedWith(db, post) : []
      tellPeople(
        db,
        post,
        publisherID,
        readers.filter(ID => !newcomers.includes(ID)),
        action,
      )
      if (readers.length < atOnce) db.run('DELETE FROM postsBeingTold WHERE postID = ?', post.ID)
      else db.run('UPDATE postsBeingTold SET toldUntil = ? WHERE postID = ?', readers.at(-1)!, post.ID)
    }),
  )
}

/**
 * Tells people of new posts once the author has her answer: some at a time, and in between others have theirs. A server
 * that was stopped meanwhile goes on at its start.
 */
export function tellReaders(app: FastifyInstance, tellPhones: () => void) {
  const { db } = app
  let isOver = false
  const goOn = inSteps(app, 'Telling people of a post', () => {
    tellPhones()
    return tellSome(db)
  })

  app.addHook('onResponse', async () => {
    if (!isOver && tellSome(db, true)) void goOn()
  })
  everyMinute(app, 'Telling of published posts', () => {
    tellOfPublished(db)
    void goOn()
  })
  app.addHook('preClose', async () => void (isOver = true))
}
