import type { Flag, Id } from '../common.ts'

export interface PollAnswer {
  ID: Id
  text: string
  /** Number of votes for this answer. 0 as long as the results are hidden. */
  count: number
}

/** A poll that is part of a post. */
export interface PollRecord {
  ID: Id
  title: string
  /** HTML. */
  text: string
  answers: PollAnswer[]
  /** Maximum number of answers per user; 0 for any number. */
  choice: number
  anonymous: boolean
  /** Unix seconds, or 0 without a deadline. */
  deadline: number
  /** Unix seconds when users who haven't voted are reminded, or 0 without a reminder. */
  reminder: number
  /** `answered` are the users who have voted. `all` also includes those who may vote. */
  recipients: { all: Id[]; answered: Id[] }
  /** Whether the requesting user is one of the voters. Stays true when the poll has ended. */
  mayVote: boolean
  /** The votes. In an anonymous poll, only those of the requesting user. */
  replies: { answerID: Id; userID: Id; createTime: number }[]
  recipientCount: number
  answeredCount: number
  createrID: Id
  createTime: number
  closed: boolean
  /**
   * Version of the poll that a form edits. It is sent back when saving, so that the server can detect concurrent
   * changes.
   */
  editVersion: Id
}

/**
 * Whether to hide the results of an anonymous poll. Everybody sees who has voted, so the first two results would reveal
 * their votes. Applies even if fewer than three users may vote.
 */
export const hidesResults = ({ anonymous, answeredCount }: Pick<PollRecord, 'anonymous' | 'answeredCount'>): boolean =>
  anonymous && answeredCount < 3

/** Values of `recipientChoice`: keep the current voters, only selected users, or all recipients of the post. */
export const pollAudience = { unchanged: -1, chosen: 3, recipients: 4 } as const

/** POST {path}/poll/create, and {path}/poll/edit with `stillAnswers`. */
export interface SavePollRequest {
  subjectID: Id
  title: string
  text?: string
  /** New answers. Empty ones are ignored. */
  answers: string[]
  /** 1 if users can only choose one answer, otherwise 0. */
  choice?: Flag
  /** Maximum number of answers per user. Without this, any number is allowed. */
  multipleChoice?: number | null
  anonymous?: boolean
  reminder?: Flag
  /** When users are reminded to vote: "@" and Unix seconds, or a date with time. */
  reminderDate?: string
  reminderTime?: ''
  /** Unix seconds. */
  deadline?: number | null
  deadlineDate?: string
  deadlineTime?: ''
  /** A value of `pollAudience`. */
  recipientChoice?: number
  recipients?: Id[]
  groupRecipients?: Id[]
  /** The existing answers to keep, by ID. */
  stillAnswers?: Record<string, string>
  deleteReplies?: boolean
  /** Reject the change, with `VotesAtStake`, if it would delete votes. */
  keepVotes?: boolean
  editVersion?: Id
}

/** The votes that a change would delete: all of them, or only those for removed answers. */
export interface VotesAtStake {
  votes: 'all' | 'removed'
}

/** POST {path}/poll/vote */
export interface VoteRequest {
  return?: ''
  pollID: Id
  subjectID: Id
  answer: Id[]
}

type VotingRules = Pick<PollRecord, 'choice' | 'anonymous'>

/**
 * Whether a change of the settings invalidates existing votes: fewer answers are allowed, or the poll is no longer
 * anonymous.
 */
export function invalidatesVotes(before: VotingRules, after: VotingRules): boolean {
  const becomesPublic = before.anonymous && !after.anonymous
  // `choice` is the maximum number of answers, or 0 for any number.
  const isMoreLimited = after.choice > 0 && (before.choice === 0 || before.choice > after.choice)
  return becomesPublic || isMoreLimited
}
