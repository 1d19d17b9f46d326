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

interface Discussion {
  entry: Entry
  /** When the entry was written. */
  hoursAgo: number
  timezone: string
  /** The user who closed the comments, and the time. */
  closed?: { closerID: number; closeTime: number }
}

/** Adds the comments of an entry. Returns the time of the last one. */
export function fillComments(context: DemoContext, discussion: Discussion, comments: DemoComment[] = []): number {
  const { db, personNamed, addActivity, timeAgo } = context
  const { entry, timezone, closed } = discussion
  const { kind, ID: entryID, dayID } = entry
  const threadID = db.insert('commentThreads', { kind, entryID, dayID, open: closed ? 0 : 1, ...closed })
  let lastTime = 0

  /** Adds a comment and its replies. `previousHoursAgo` is when the entry or the comment before it was written. */
  function addComment(comment: DemoComment, previousHoursAgo: number, isReplyTo: number | null) {
    const { by, files = [], reactions = {}, replies = [] } = comment
    const hoursAgo = Math.max(0.02, previousHoursAgo - comment.hoursLater)
    const createTime = timeAgo(hoursAgo, timezone)
    lastTime = Math.max(lastTime, createTime)
    const text = comment.text.replace(/@(\p{L}+)/gu, (_mention, firstName) => {
      const { ID, name } = personNamed(firstName)
      return `<a href="/user/show/${ID}">@${name}</a>`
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
    const { userIDs: mentionedUsers } = findMentions(text)
    const otherParticipants = entry.getParticipants().filter(ID => !mentionedUsers.includes(ID))
    const details = { by, text, time: createTime, commentID }
    addActivity(entry, { ...details, action: 'mention', to: mentionedUsers })
    addActivity(entry, { ...details, action: 'comment', to: otherParticipants })
    for (const reply of replies) addComment(reply, hoursAgo, commentID)
  }

  for (const comment of comments) addComment(comment, discussion.hoursAgo, null)
  return lastTime
}
