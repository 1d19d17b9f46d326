import { defaultReactions } from '../../core/org/defaultReactions.ts'
import type { Entry, EntryRef } from '../../entries/entry.ts'
import { findMentions } from '../../entries/richText.ts'
import type { DemoContext } from '../demoContext.ts'

type Reaction = 'like' | 'love' | 'laugh' | 'wow' | 'thanks'

/** First names of those who chose each reaction. */
export type DemoReactions = Partial<Record<Reaction, string>>

export interface DemoComment {
  by: string
  /** Hours after the entry was created, or after the comment to which this one replies. */
  hoursLater: number
  /** HTML. "@Maya" mentions Maya. */
  text: string
  files?: string[]
  reactions?: DemoReactions
  replies?: DemoComment[]
}

const reactionTypes = Object.values(defaultReactions.momentsData.reactionTypes)

/** Adds reactions to a comment, or to the entry itself if `commentID` is 0. */
export function fillReactions(
  { db, peopleNamed }: DemoContext,
  entryRef: EntryRef,
  commentID: number,
  reactions: DemoReactions = {},
) {
  const { kind, ID: entryID, dayID } = entryRef
  for (const { id, type } of reactionTypes) {
    for (const { ID: userID } of peopleNamed(reactions[type as Reaction])) {
      db.insert('reactions', { kind, entryID, dayID, commentID, userID, reactionTypeID: id })
    }
  }
}

interface Talk {
  entry: Entry
  /** When the entry was written. */
  hoursAgo: number
  timezone: string
  /** The user who closed the comments, and the time. */
  closed?: { closerID: number; closeTime: number }
}

/** Adds the comments of an entry. Returns the time of the last one. */
export function fillComments(context: DemoContext, talk: Talk, comments: DemoComment[] = []): number {
  const { db, personNamed, addActivity, timeAgo } = context
  const { entry, timezone, closed } = talk
  const { kind, ID: entryID, dayID } = entry
  const threadID = db.insert('commentThreads', { kind, entryID, dayID, open: closed ? 0 : 1, ...closed })
  let last = 0

  function add(comment: DemoComment, after: number, isReplyTo: number | null) {
    const { by, files = [], reactions = {}, replies = [] } = comment
    const hoursAgo = Math.max(0.02, after - comment.hoursLater)
    const createTime = timeAgo(hoursAgo, timezone)
    last = Math.max(last, createTime)
    const text = comment.text.replace(/@(\p{L}+)/gu, (_all, name) => {
      const { ID, name: fullName } = personNamed(name)
      return `<a href="/user/show/${ID}">@${fullName}</a>`
    })
    const createrID = personNamed(by).ID
    const commentID = db.insert('comments', {
      threadID,
      createrID,
      text,
      contentType: 'text/html',
      isReplyTo,
      createTime,
    })
    context.addFiles(entry, `comment/${commentID}`, files, by, createTime)
    fillReactions(context, entry, commentID, reactions)
    const { userIDs } = findMentions(text)
    const details = { by, text, time: createTime, commentID }
    addActivity(entry, { ...details, action: 'mention', to: userIDs })
    addActivity(entry, {
      ...details,
      action: 'comment',
      to: entry.getParticipants().filter(ID => !userIDs.includes(ID)),
    })
    for (const reply of replies) add(reply, hoursAgo, commentID)
  }

  for (const comment of comments) add(comment, talk.hoursAgo, null)
  return last
}
