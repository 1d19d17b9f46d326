import { hidesResults, type PollRecord } from '../../api/posts/polls.ts'
import type { Database } from '../core/data/database.ts'
import { unixNow } from '../core/time/time.ts'
import { editVersion } from '../entries/editing/edits.ts'
import { recipientsOf } from './records.ts'
import { mayReadPostSql } from './rights.ts'

export interface PollRow {
  ID: number
  postID: number
  title: string
  text: string
  choice: number
  isAnonymous: 0 | 1
  deadline: number | null
  reminder: number | null
  isReminded: 0 | 1
  /** Whether only selected users vote, instead of all recipients of the post. */
  isForChosen: 0 | 1
  createrID: number
  createTime: number
}

interface VoteRow {
  answerID: number
  userID: number
  createTime: number
}

/** Reference to the edit history of a poll, which is separate from that of its post. */
export const pollRef = ({ ID }: Pick<PollRow, 'ID'>) => ({ kind: 'poll', ID, dayID: 0 })

export const pollRow = (db: Database, postID: number) => db.get<PollRow>('SELECT * FROM polls WHERE postID = ?', postID)

export const votesOf = (db: Database, pollID: number) =>
  db.all<VoteRow>('SELECT answerID, userID, createTime FROM pollVotes WHERE pollID = ? ORDER BY createTime', pollID)

export const answersOf = (db: Database, { ID }: PollRow) =>
  db.all<{ ID: number; text: string }>('SELECT ID, text FROM pollAnswers WHERE pollID = ? ORDER BY ID', ID)

const mayReadSql = mayReadPostSql.replaceAll('$reader', 'person.userID')

/** Returns the users who may vote now. */
export function votersOf(db: Database, poll: PollRow): number[] {
  if (!poll.isForChosen) return recipientsOf(db, { ID: poll.postID })
  return db
    .find<{ userID: number }>(
      `SELECT person.userID FROM posts JOIN memberships AS person ON person.quorlID = posts.quorlID
       WHERE posts.ID = $postID AND person.isActivated != '0' AND ${mayReadSql} AND person.userID IN (
         SELECT userID FROM pollRecipients WHERE pollID = $pollID
         UNION SELECT groupMembers.userID FROM pollRecipients JOIN groupMembers USING (groupID) WHERE pollID = $pollID)`,
      { postID: poll.postID, pollID: poll.ID },
    )
    .map(({ userID }) => userID)
}

export const isOver = ({ deadline }: PollRow) => deadline !== null && deadline <= unixNow()

/** Returns the poll of a post, as this user may see it. */
export function pollOf(db: Database, postID: number, readerID: number): PollRecord | undefined {
  const poll = pollRow(db, postID)
  if (!poll) return undefined
  const votes = votesOf(db, poll.ID)
  const voters = votersOf(db, poll)
  const votedUsers = [...new Set(votes.map(({ userID }) => userID))]
  // Users who have voted still count, even if they have left or may no longer vote.
  const recipients = [...new Set([...voters, ...votedUsers])]
  const anonymous = !!poll.isAnonymous
  const answeredCount = votedUsers.length
  const countedVotes = hidesResults({ anonymous, answeredCount }) ? [] : votes
  return {
    anonymous,
    answeredCount,
    recipientCount: recipients.length,
    ID: poll.ID,
    title: poll.title,
    text: poll.text,
    answers: answersOf(db, poll).map(answer => ({
      ...answer,
      count: countedVotes.filter(({ answerID }) => answerID === answer.ID).length,
    })),
    choice: poll.choice,
    deadline: poll.deadline ?? 0,
    reminder: poll.reminder ?? 0,
    recipients: { all: recipients, answered: votedUsers },
    mayVote: voters.includes(readerID),
    // In an anonymous poll, users only see their own votes.
    replies: anonymous ? votes.filter(({ userID }) => userID === readerID) : votes,
    createrID: poll.createrID,
    createTime: poll.createTime,
    closed: isOver(poll),
    editVersion: editVersion(db, pollRef(poll)),
  }
}
