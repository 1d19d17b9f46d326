import type { Database } from '../core/database.ts'
import { randomHex } from '../core/secrets.ts'
import { day, hour, unixNow } from '../core/time.ts'
import { usualReactions } from '../core/usualReactions.ts'
import type { Action } from '../entries/actions.ts'
import { addFile, poolFor, type Part } from '../entries/files/attachments.ts'
import type { Entry } from '../entries/entry.ts'
import { findEntry } from '../entries/entryKinds.ts'
import { activity, notify } from '../entries/happenings.ts'
import { readEntry } from '../entries/readers.ts'
import { beginning, mentioned } from '../entries/richText.ts'
import { recipientsOf } from '../posts/records.ts'
import { withoutIndexes } from './bulk.ts'
import type { DemoFiles } from './files.ts'
import { posts, type DemoComment, type DemoPost } from './posts.ts'

/** Posts with their comments, files and reactions, told and notified as if people had just written them. */
export function fillPosts(db: Database, files: DemoFiles) {
  const now = unixNow()
  const quorlIDs = db.all<{ ID: number }>('SELECT ID FROM quorls ORDER BY ID').map(({ ID }) => ID)
  db.run('UPDATE quorls SET options = json_patch(options, ?)', JSON.stringify(usualReactions))
  const people = new Map(
    db
      .all<{ ID: number; login: string; name: string }>('SELECT ID, login, name FROM users WHERE isDemo = 1')
      .map(person => [person.login, person]),
  )
  const idOf = (login: string) => people.get(login)!.ID
  const withMentions = (text: string) =>
    text.replace(/@(\w+)/g, (_all, login) => {
      const { ID, name } = people.get(login)!
      return `<a href="/user/show/${ID}">@${name}</a>`
    })

  // What happened first is told first, whatever it belongs to.
  const later: { time: number; happen: () => void }[] = []
  const tell = (
    time: number,
    entry: Entry,
    by: string,
    action: Action,
    text: string,
    to: number[],
    commentID?: number,
  ) =>
    later.push({
      time,
      happen: () => {
        const happening = { entry, userID: idOf(by), text: beginning(text), time, commentID }
        if (action !== 'mention') activity(db, { ...happening, action })
        // What is older has been read since.
        if (time > now - 7 * day)
          notify(
            db,
            { ...happening, action },
            to.filter(ID => entry.mayRead(ID)),
          )
      },
    })

  function addFiles(entry: Entry, part: Part, titles: string[] = [], by: string, createTime: number) {
    for (const title of titles) {
      const { meta, ...file } = files[title]!
      addFile(db, {
        poolID: poolFor(db, entry, part),
        ticket: null,
        title,
        hash: randomHex(),
        meta: JSON.stringify(meta),
        link: null,
        item: null,
        hidden: 0,
        createrID: idOf(by),
        createTime,
        ...file,
      })
    }
  }

  function addComment(entry: Entry, threadID: number, after: number, comment: DemoComment, isReplyTo: number | null) {
    const createTime = Math.min(now - 60, after + Math.round(comment.hoursLater * hour))
    const text = withMentions(comment.text)
    const commentID = Number(
      db.run(
        `INSERT INTO comments (threadID, createrID, text, contentType, isReplyTo, createTime)
         VALUES (?, ?, ?, 'text/html', ?, ?)`,
        threadID,
        idOf(comment.by),
        text,
        isReplyTo,
        createTime,
      ).lastInsertRowid,
    )
    addFiles(entry, `comment/${commentID}`, comment.files, comment.by, createTime)
    for (const [login, reactionTypeID] of Object.entries(comment.reactions ?? {})) {
      db.run(
        'INSERT INTO reactions (kind, entryID, dayID, commentID, userID, reactionTypeID) VALUES (?, ?, ?, ?, ?, ?)',
        entry.kind,
        entry.ID,
        entry.dayID,
        commentID,
        idOf(login),
        reactionTypeID,
      )
    }
    const { userIDs } = mentioned(text)
    tell(createTime, entry, comment.by, 'mention', text, userIDs, commentID)
    const others = entry.takesPart().filter(ID => !userIDs.includes(ID))
    tell(createTime, entry, comment.by, 'comment', text, others, commentID)
    for (const reply of comment.replies ?? []) addComment(entry, threadID, createTime, reply, commentID)
  }

  function addPost({
    kind = 'news',
    house,
    by,
    hoursAgo,
    title,
    groups = [],
    tags = '',
    meta = {},
    ...post
  }: DemoPost) {
    const metaTypes = db.all<{ ID: number; name: string }>(
      'SELECT ID, name FROM metaTypes WHERE quorlID = ?',
      quorlIDs[house]!,
    )
    const text = metaTypes.reduce((text, { ID, name }) => text.replaceAll(`{${name}}`, String(ID)), post.text)
    const createTime = now - hoursAgo * hour
    const postID = db.insert('posts', {
      kind,
      quorlID: quorlIDs[house]!,
      title,
      text,
      readPublic: groups.length ? 1 : 2,
      tags,
      createrID: idOf(by),
      createTime,
      lastAction: createTime,
      options: JSON.stringify(post.options ?? {}),
    })
    db.run(
      `INSERT INTO postRecipients (postID, groupID)
       SELECT ?, ID FROM groups WHERE quorlID = ? AND name IN (SELECT value FROM json_each(?))`,
      postID,
      quorlIDs[house]!,
      JSON.stringify(groups),
    )
    for (const { ID, name } of metaTypes) {
      if (!meta[name]) continue
      db.run('INSERT INTO entryMeta VALUES (?, ?, 0, ?, ?)', kind, postID, ID, meta[name])
    }
    const entry = findEntry(db, { kind, ID: postID, dayID: 0 })!
    addFiles(entry, '', post.files, by, createTime)
    readEntry(db, entry, idOf(by))
    tell(createTime, entry, by, 'create', text, recipientsOf(db, { ID: postID }))
    const threadID = db.insert('commentThreads', {
      kind,
      entryID: postID,
      dayID: 0,
      ...(post.isClosed && { open: 0, closerID: idOf(by), closeTime: createTime + 2 * day }),
    })
    for (const comment of post.comments ?? []) addComment(entry, threadID, createTime, comment, null)
  }

  posts.forEach(addPost)
  later.sort((a, b) => a.time - b.time).forEach(({ happen }) => happen())
  addTipps(db, now)
}

function addTipps(db: Database, now: number) {
  const tipps = [
    [
      1,
      'New: reactions to comments',
      '<p>One tap says “thank you”. Choose the face below a comment.</p>',
      1,
      now - 3 * day,
    ],
    [1, 'Archives of files', '<p>Download all files of an entry at once.</p>', 0, now - 30 * day],
    [0, 'Swipe notifications away', '<p>Swipe to the side what you have seen.</p>', 0, now - 60 * day],
  ]
  for (const tipp of tipps) {
    db.run('INSERT INTO tipps (isUpdate, title, content, important, createTime) VALUES (?, ?, ?, ?, ?)', ...tipp)
  }
  // An important one opens at sign-in, until it was seen: only the technician has missed it.
  db.run(
    `INSERT INTO tippReaders (tippID, userID, viewTime)
     SELECT tipps.ID, users.ID, ? FROM tipps, users WHERE important = 1 AND isDemo = 1 AND login != 'technician'`,
    now - 2 * day,
  )
}

const upTo = (limit: string) =>
  `WITH RECURSIVE series (value) AS (SELECT 1 UNION ALL SELECT value + 1 FROM series WHERE value < ${limit})`

/** Years of a large chain: posts in every house, what happened with them, and an administrator who never looked. */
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
    now - 45 * day,
    7 * day,
  )
  const posts = db.get<{ first: number; count: number }>('SELECT min(ID) AS first, count(*) AS count FROM posts')!
  // A step that shares no factor with the number of posts visits them all in turn.
  const nth = '(?1 + (value * 7919) % ?2)'
  withoutIndexes(db, ['activities'], () =>
    db.run(
      `${upTo('?4')}
     INSERT INTO activities (quorlID, kind, entryID, dayID, action, userID, timestamp)
     SELECT quorlID, posts.kind, posts.ID, 0, iif(value % 3, 'comment', 'edit'), createrID, ?3 - (?4 - value) * 300
     FROM series CROSS JOIN posts ON posts.ID = ${nth}`,
      posts.first,
      posts.count,
      now - 45 * day,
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
    now - 45 * day,
    notifications,
  )
  db.run(`INSERT INTO notificationChanges (userID, lastChange) SELECT ${admin}, 1`)
}
