import type { Flag, Id } from '../common.ts'

export interface PollAnswer {
  ID: Id
  text: string
  /** How many have chosen it; 0 while that isn't told. */
  count: number
}

/** What the readers of a post are asked. */
export interface PollRecord {
  ID: Id
  title: string
  /** Markup. */
  text: string
  answers: PollAnswer[]
  /** How many answers one may choose; 0 for any number. */
  choice: number
  anonymous: boolean
  /** 0 without one. */
  deadline: number
  /** When those are reminded who haven't voted; 0 for never. */
  reminder: number
  /** Who may vote, and who has. */
  recipients: { all: Id[]; answered: Id[] }
  /** One for each answer that somebody chose; of an anonymous poll only the reader's own. */
  replies: { answerID: Id; userID: Id; createTime: number }[]
  recipientCount: number
  answeredCount: number
  createrID: Id
  createTime: number
  closed: boolean
  /** Comes back with a change: it tells which changes by others the form doesn't show. */
  editVersion: Id
}

/**
 * Everybody sees who has voted: the results of the first few would say what each of them has chosen. That holds also where no
 * more are asked, perhaps since a change of the poll.
 */
export const hidesResults = ({ anonymous, answeredCount }: Pick<PollRecord, 'anonymous' | 'answeredCount'>): boolean =>
  anonymous && answeredCount < 3

/** Whom a poll is for, where not those whom the post is addressed to. */
export const pollAudience = { unchanged: -1, chosen: 3, recipients: 4 } as const

/** POST {path}/poll/create; "edit" besides with the former answers. */
export interface SavePollRequest {
  subjectID: Id
  title: string
  text?: string
  /** New ones; empty ones don't count. */
  answers: string[]
  /** 1 for a single answer, else 0. */
  choice?: Flag
  /** How many of several; nothing for any number. */
  multipleChoice?: number | null
  anonymous?: boolean
  reminder?: Flag
  /** "@" and unix seconds, or a date with its time. */
  reminderDate?: string
  reminderTime?: ''
  /** In unix seconds. */
  deadline?: number | null
  deadlineDate?: string
  deadlineTime?: ''
  /** One of `pollAudience`. */
  recipientChoice?: number
  recipients?: Id[]
  groupRecipients?: Id[]
  /** Those that stay, by their IDs. */
  stillAnswers?: Record<string, string>
  deleteReplies?: boolean
  /** Votes that this change would delete refuse it, with a `VotesAtStake`. */
  keepVotes?: boolean
  editVersion?: Id
}

/** Which votes a change would delete: all of them, or those for the answers that it takes out. */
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

type Rules = Pick<PollRecord, 'choice' | 'anonymous'>

/** Votes that were given under other rules: more answers than one may choose now, or in confidence. */
export const losesVotes = (before: Rules, after: Rules): boolean =>
  (before.anonymous && !after.anonymous) || (after.choice > 0 && (before.choice === 0 || before.choice > after.choice))
