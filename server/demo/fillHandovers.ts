import type { Database } from '../core/data/database.ts'
import { secondsPerHour } from '../core/time/time.ts'
import { saveChecklist } from '../checklists/checklists.ts'
import { findEntry } from '../entries/entryKinds.ts'
import type { Entry } from '../entries/entry.ts'
import { addFile, poolFor } from '../entries/files/attachments.ts'
import { notify } from '../entries/notifications/notify.ts'
import { recipientsOf } from '../posts/records.ts'
import { optionsOf, postRow } from '../posts/rows.ts'
import { checklists } from './entries/checklists.ts'
import type { DemoPost } from './entries/demoPost.ts'
import { handovers } from './entries/handovers.ts'
import type { DemoContext } from './demoContext.ts'

/**
 * Adds references, guest chats and partners to the handovers of the demo. Add the tasks first, since some references
 * lead to them.
 */
export function fillHandovers(context: DemoContext) {
  for (const post of handovers) {
    const { ID } = context.db.get<{ ID: number }>(
      "SELECT ID FROM posts WHERE kind = 'handover' AND title = ?",
      post.title,
    )!
    const entry = findEntry(context.db, { kind: 'handover', ID, dayID: 0 })!
    addReferences(context, entry, post)
    if (post.guest) addChat(context, entry, post.guest)
    if (post.partner) addPartner(context, entry, post.partner)
  }
}

/** Stores references to other entries as hidden attachments, as forms do. */
function addReferences({ db }: DemoContext, entry: Entry, { checklist, origins = [], followUps = [] }: DemoPost) {
  const { createrID, createTime } = entry
  const addReference = (role: string, item: object) =>
    addFile(db, { poolID: poolFor(db, entry), role, item: JSON.stringify(item), hidden: 1, createrID, createTime })
  if (checklist) {
    const { ID } = saveChecklist(db, createrID, null, { quests: checklists[checklist] })
    addReference('checklist', { ID })
  }
  for (const task of origins.map(title => taskNamed(db, title))) addReference(`${task.type}/origin`, task)
  for (const task of followUps.map(title => taskNamed(db, title))) addReference(`${task.type}/followUp`, task)
}

function taskNamed(db: Database, title: string) {
  const task = db.get<{ type: string; taskID: number; dayID: number }>(
    `SELECT taskDays.type, taskID, dayID FROM taskDays JOIN taskVersions ON taskVersions.ID = versionID
     WHERE title = ? AND list != 'template'`,
    title,
  )
  if (!task) throw new Error(`Nothing in the demo is called ${title}`)
  return task
}

function setOptions({ db }: DemoContext, { ID }: Entry, options: object) {
  db.update('posts', ID, { options: JSON.stringify({ ...optionsOf(postRow(db, ID)!), ...options }) })
}

/** Returns the user who stands for all guests of a hotel, without being a member. */
function guestUser({ db, now }: DemoContext, quorlID: number): number {
  const known = db.get<{ ID: number | null }>(
    "SELECT options ->> 'facebookUser' AS ID FROM quorls WHERE ID = ?",
    quorlID,
  )
  if (known?.ID) return known.ID
  const ID = db.insert('users', { name: 'Guest', homequorlID: quorlID, lastChange: now })
  db.run("UPDATE quorls SET options = json_set(options, '$.facebookUser', ?) WHERE ID = ?", ID, quorlID)
  return ID
}

function addChat(context: DemoContext, entry: Entry, { messages, ...guest }: NonNullable<DemoPost['guest']>) {
  const { db, personNamed, now } = context
  const guestID = guestUser(context, entry.quorlID)
  setOptions(context, entry, { guest })
  const place = { kind: entry.kind, entryID: entry.ID, dayID: 0 }
  const threadID = db.insert('commentThreads', { ...place, type: 'BOT' })
  for (const { by, hoursLater, text } of messages) {
    const createTime = Math.min(now, Math.round(entry.createTime + hoursLater * secondsPerHour))
    const createrID = by ? personNamed(by).ID : guestID
    const commentID = db.insert('comments', { threadID, createrID, text, contentType: 'text/plain', createTime })
    if (by) {
      db.insert('guestMessages', { commentID, sent: createTime, delivered: createTime, read: createTime + 60 })
    } else {
      const event = { entry, action: 'comment', userID: guestID, text, commentID, time: createTime } as const
      notify(db, event, recipientsOf(db, entry))
    }
  }
}

function addPartner(context: DemoContext, entry: Entry, { done = [], ...partner }: NonNullable<DemoPost['partner']>) {
  setOptions(context, entry, { partner })
  for (const { by, hoursLater, action, result } of done) {
    context.db.insert('partnerJobs', {
      postID: entry.ID,
      action,
      label: partner.actions.find(one => one.action === action)!.label,
      fields: '{}',
      createrID: context.personNamed(by).ID,
      createTime: Math.round(entry.createTime + hoursLater * secondsPerHour),
      status: 'done',
      results: JSON.stringify([result]),
    })
  }
}
