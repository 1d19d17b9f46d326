import type { Database } from '../core/data/database.ts'
import { defaultReactions } from '../core/org/defaultReactions.ts'
import { secondsPerDay, unixNow } from '../core/time/time.ts'
import type { Entry } from '../entries/entry.ts'
import { findEntry } from '../entries/entryKinds.ts'
import { fileFolder } from '../entries/files/attachments.ts'
import { markEntryRead, setReaderFlag } from '../entries/readers.ts'
import { ideaCategoryNamed } from '../posts/ideaCategories.ts'
import { addStep } from '../posts/ideaSteps.ts'
import { recipientsOf } from '../posts/records.ts'
import { postRow } from '../posts/rows.ts'
import { withoutIndexes } from './bulk.ts'
import { fillComments } from './entries/comments.ts'
import type { DemoPost } from './entries/demoPost.ts'
import { handovers } from './entries/handovers.ts'
import { ideas } from './entries/ideas.ts'
import { news } from './entries/news.ts'
import { fillMoments } from './entries/moments.ts'
import { fillPoll } from './entries/polls.ts'
import type { DemoContext } from './demoContext.ts'

/** Adds posts with their comments, files and reactions, and the respective activities and notifications. */
export function fillPosts(context: DemoContext) {
  const { db, now } = context
  const quorls = db.all<Quorl>('SELECT ID, timezone FROM quorls ORDER BY ID LIMIT 3')
  db.run('UPDATE quorls SET options = json_patch(options, ?)', JSON.stringify(defaultReactions))
  for (const post of [...news, ...handovers, ...ideas]) addPost(context, quorls[post.house]!, post)
  fillMoments(context)
  addTipps(db, now)
}

interface Quorl {
  ID: number
  timezone: string
}

interface MetaType {
  ID: number
  name: string
}

/**
 * Replaces the names of meta types and pictures in a text by their IDs and URLs. Also returns the names of the pictures,
 * since these have to be attached to the post.
 */
function prepareText(text: string, metaTypes: MetaType[], files: DemoContext['files']) {
  let preparedText = text
  for (const { ID, name } of metaTypes) preparedText = preparedText.replaceAll(`{${name}}`, String(ID))
  const pictures: string[] = []
  preparedText = preparedText.replace(/<img src="([^"/]+)"/g, (_tag, picture) => {
    pictures.push(picture)
    return `<img src="/${fileFolder}${files[picture]!.file}" width="720" height="480"`
  })
  return { text: preparedText, pictures }
}

function addPost(context: DemoContext, { ID: quorlID, timezone }: Quorl, post: DemoPost) {
  const { db, files, now, personNamed } = context
  const { kind = 'news', by, hoursAgo, title, groups = [], tags = '', meta = {} } = post
  const metaTypes = db.all<MetaType>('SELECT ID, name FROM metaTypes WHERE quorlID = ?', quorlID)
  const { text, pictures } = prepareText(post.text, metaTypes, files)
  const createTime = context.timeAgo(hoursAgo, timezone)
  const createrID = personNamed(by).ID
  const postID = db.insert('posts', {
    kind,
    quorlID,
    title,
    text,
    readPublic: groups.length ? 1 : 2,
    tags,
    createrID,
    createTime,
    lastAction: createTime,
    options: JSON.stringify({
      ...post.options,
      categoryID: post.category ? ideaCategoryNamed(db, quorlID, post.category) : undefined,
    }),
  })
  db.run(
    `INSERT INTO postRecipients (postID, groupID)
     SELECT ?, ID FROM groups WHERE quorlID = ? AND name IN (SELECT value FROM json_each(?))`,
    postID,
    quorlID,
    JSON.stringify(groups),
  )
  for (const { ID, name } of metaTypes) {
    if (meta[name]) db.run('INSERT INTO entryMeta VALUES (?, ?, 0, ?, ?)', kind, postID, ID, meta[name])
  }
  const entry = findEntry(db, { kind, ID: postID, dayID: 0 })!
  context.addFiles(entry, '', [...pictures, ...(post.files ?? [])], by, createTime)

  const recipients = recipientsOf(db, { ID: postID })
  markEntryRead(db, entry, createrID)
  addReaders(db, { kind, postID, createTime, now }, recipients)
  for (const { ID } of context.peopleNamed(post.likes)) setReaderFlag(db, entry, ID, 'isLiker', true)

  if (post.poll) fillPoll(context, { ID: postID, createrID, createTime }, post.poll)
  if (post.announced) addAnnouncement(context, entry, post.announced)
  context.addToWatchLists(entry, post.notes, createTime)
  context.addActivity(entry, { by, action: 'create', text, time: createTime, to: recipients })
  const closed = post.isClosed ? { closerID: createrID, closeTime: createTime + 2 * secondsPerDay } : undefined
  const lastCommentTime = fillComments(context, { entry, hoursAgo, timezone, closed }, post.comments)
  if (lastCommentTime) db.update('posts', postID, { lastAction: lastCommentTime })
  for (const { status, by, hoursLater, text } of post.decisions ?? []) {
    const time = context.timeAgo(hoursAgo - hoursLater, timezone)
    addStep(db, postRow(db, postID)!, { status, reason: text, createrID: personNamed(by).ID, createTime: time })
  }
}

/** Shows a post on the home page. */
function addAnnouncement({ db, now }: DemoContext, entry: Entry, announced: NonNullable<DemoPost['announced']>) {
  const { imgKey, days, teaser = null } = announced
  db.insert('announcements', {
    kind: entry.kind,
    entryID: entry.ID,
    dayID: 0,
    quorlID: entry.quorlID,
    headline: entry.title,
    teaser,
    imgType: 'predefined',
    imgKey,
    expiration: 'time',
    expirationTime: now + days * secondsPerDay,
    isForAll: 0,
    createrID: entry.createrID,
    createTime: entry.createTime,
  })
}

/**
 * Marks a post as read. Most colleagues read it within some days. For demo logins, the posts of the last two weeks stay
 * unread.
 */
function addReaders(
  db: Database,
  { kind, postID, createTime, now }: { kind: string; postID: number; createTime: number; now: number },
  recipients: number[],
) {
  const age = now - createTime
  db.run(
    `INSERT OR IGNORE INTO entryReaders (kind, entryID, dayID, userID, firstReadTime, readTime)
     SELECT ?1, ?2, 0, ID, time, time
     FROM (SELECT *, CAST(?3 + ?4 * (1 + ID % 7) / 9 AS INTEGER) AS time FROM users)
     WHERE ID IN (SELECT value FROM json_each(?5)) AND iif(isDemo, ?6 AND NOT isNew, (ID * 7 + ?2 * 5) % 10 < ?7)`,
    kind,
    postID,
    createTime,
    Math.min(age, 3 * secondsPerDay),
    JSON.stringify(recipients),
    age > 14 * secondsPerDay ? 1 : 0,
    Math.min(9, 3 + Math.floor((2 * age) / secondsPerDay)),
  )
}

function addTipps(db: Database, now: number) {
  const tipps = [
    [
      1,
      'New: videos in comments',
      '<p>Film how the door sticks. Your colleagues see it right below your comment.</p>',
      1,
      now - 3 * secondsPerDay,
    ],
    [1, 'Archives of files', '<p>Download all files of an entry at once.</p>', 0, now - 30 * secondsPerDay],
    [0, 'Swipe notifications away', '<p>Swipe to the side what you have seen.</p>', 0, now - 60 * secondsPerDay],
  ]
  for (const tipp of tipps) {
    db.run('INSERT INTO tipps (isUpdate, title, content, important, createTime) VALUES (?, ?, ?, ?, ?)', ...tipp)
  }
  // An important tip opens after the login until it was seen. Only the technician hasn't seen this one.
  db.run(
    `INSERT INTO tippReaders (tippID, userID, viewTime)
     SELECT tipps.ID, users.ID, ? FROM tipps, users WHERE important = 1 AND login != 'technician'`,
    now - 2 * secondsPerDay,
  )
}

const upTo = (limit: string) =>
  `WITH RECURSIVE series (value) AS (SELECT 1 UNION ALL SELECT value + 1 FROM series WHERE value < ${limit})`

/**
 * Adds years of history to a large chain: posts in every hotel, activities, and an administrator with thousands of
 * unread notifications.
 */
export function fillHistory(db: Database, { activities = 100_000, notifications = 5_000 } = {}) {
  const now = unixNow()
  const isFrom = 'memberships.quorlID = quorls.ID AND homequorlID = quorls.ID AND isDemo = 0'
  db.run(
    `${upTo('50')}
     INSERT INTO posts (kind, quorlID, title, text, readPublic, createrID, createTime, lastAction)
     SELECT 'news', quorls.ID, 'Notice ' || value || ' of ' || quorls.name, '<p>What everybody here should know this week.</p>', 2,
       (SELECT min(userID) + value % 20 FROM memberships JOIN users ON users.ID = userID WHERE ${isFrom}),
       ?1 - value * ?2, ?1 - value * ?2
     FROM quorls, series`,
    now - 45 * secondsPerDay,
    7 * secondsPerDay,
  )
  const posts = db.get<{ first: number; count: number }>('SELECT min(ID) AS first, count(*) AS count FROM posts')!
  // The step 7919 has no common factor with the number of posts, so it reaches all of them in turn.
  const nth = '(?1 + (value * 7919) % ?2)'
  withoutIndexes(db, ['activities'], () =>
    db.run(
      `${upTo('?4')}
     INSERT INTO activities (quorlID, kind, entryID, dayID, action, userID, timestamp)
     SELECT quorlID, posts.kind, posts.ID, 0, iif(value % 3, 'comment', 'edit'), createrID, ?3 - (?4 - value) * 300
     FROM series CROSS JOIN posts ON posts.ID = ${nth}`,
      posts.first,
      posts.count,
      now - 45 * secondsPerDay,
      activities,
    ),
  )
  const admin = "(SELECT ID FROM users WHERE login = 'admin')"
  db.run(
    `${upTo('?4')}
     INSERT INTO notifications (userID, kind, entryID, dayID, action, createrID, timestamp)
     SELECT ${admin}, posts.kind, posts.ID, 0, 'comment', createrID, ?3 - (?4 - value) * 60
     FROM series CROSS JOIN posts ON posts.ID = ${nth}`,
    posts.first,
    posts.count,
    now - 45 * secondsPerDay,
    notifications,
  )
  db.run(`INSERT INTO notificationChanges (userID, lastChange) SELECT ${admin}, 1`)
}
