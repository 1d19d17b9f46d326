import { hasValue } from '../../api/common.ts'
import {
  hidesResults,
  invalidatesVotes,
  pollAudience,
  type SavePollRequest,
  type VotesAtStake,
} from '../../api/posts/polls.ts'
import type { FastifyRequest } from 'fastify'
import type { Database } from '../core/data/database.ts'
import { insertForRecipients } from '../core/org/recipientsInQuorl.ts'
import { timezoneOf } from '../core/org/people.ts'
import { sessionOf } from '../core/org/access.ts'
import { HttpError } from '../core/httpError.ts'
import { parseTime } from '../core/time/period.ts'
import { unixNow } from '../core/time/time.ts'
import { recordEdit } from '../entries/editing/edits.ts'
import { cleanHtml } from '../entries/richText.ts'
import { answersOf, pollRef, votesOf, type PollRow } from './pollRecord.ts'
import type { PostRow } from './rows.ts'

/** Creates the poll of a post, or changes the `previous` one. */
export function savePoll(
  request: FastifyRequest<{ Body: SavePollRequest }>,
  { ID: postID, quorlID }: PostRow,
  previous?: PollRow,
) {
  const { body, server } = request
  const { db } = server
  const { userID } = sessionOf(request)
  const answers = readAnswers(db, body, previous)
  if (!body.title.trim()) throw new HttpError(400, 'Please enter your question')
  if (answers.kept.length + answers.added.length < 2) throw new HttpError(400, 'A poll needs at least two answers')
  const rules = readRules(db, userID, body, previous)
  db.transaction(() => {
    const pollID = previous?.ID ?? db.insert('polls', { ...rules, postID, createrID: userID, createTime: unixNow() })
    recordEdit(request, pollRef({ ID: pollID }))
    if (previous) {
      const deletesAllVotes =
        hasValue(body.deleteReplies) ||
        invalidatesVotes(votingRules(previous), votingRules(rules)) ||
        revealsVotes(db, previous, answers)
      if (body.keepVotes) requireVotesKept(db, pollID, deletesAllVotes, answers)
      db.update('polls', pollID, rules)
      if (deletesAllVotes) db.run('DELETE FROM pollVotes WHERE pollID = ?', pollID)
    }
    writeAnswers(db, pollID, answers)
    const hasSameRecipients = previous && keepsAudience(body)
    if (rules.isForChosen && !hasSameRecipients) writeRecipients(db, pollID, quorlID, body)
  })
}

interface Answers {
  kept: { ID: number; text: string }[]
  added: string[]
}

/** Returns the answers to store. `stillAnswers` are the texts of existing answers by their ID, `answers` the new ones. */
function readAnswers(db: Database, { stillAnswers = {}, answers }: SavePollRequest, previous?: PollRow): Answers {
  const existingIDs = previous ? answersOf(db, previous).map(({ ID }) => ID) : []
  const kept: Answers['kept'] = []
  const added: Answers['added'] = []
  for (const [key, answer] of Object.entries(stillAnswers)) {
    const ID = Number(key)
    const text = answer.trim()
    if (!text) continue
    if (existingIDs.includes(ID)) kept.push({ ID, text })
    // Another user has meanwhile removed this answer, so add it again.
    else added.push(text)
  }
  for (const answer of answers) {
    const text = answer.trim()
    if (text) added.push(text)
  }
  return { kept, added }
}

/**
 * Whether removing answers from an anonymous poll would reveal votes. Everybody sees who has voted, so if only one user
 * had to vote again, that user must have chosen a removed answer. While the results are hidden, removing any answer
 * would reveal whether it had votes.
 */
function revealsVotes(db: Database, previous: PollRow, { kept }: Answers): boolean {
  if (!previous.isAnonymous) return false
  const votes = votesOf(db, previous.ID)
  const answeredCount = new Set(votes.map(({ userID }) => userID)).size
  const areResultsHidden = hidesResults({ anonymous: true, answeredCount })
  const revealingAnswers = areResultsHidden
    ? answersOf(db, previous).map(({ ID }) => ID)
    : votes.map(({ answerID }) => answerID)
  const keptIDs = new Set(kept.map(({ ID }) => ID))
  return revealingAnswers.some(answerID => !keptIDs.has(answerID))
}

const keepsAudience = ({ recipientChoice }: SavePollRequest) => recipientChoice === pollAudience.unchanged

/** Returns the columns of a poll as the user wants to save them. */
function readRules(db: Database, userID: number, body: SavePollRequest, previous?: PollRow) {
  const hasReminder = hasValue(body.reminder)
  const reminder = hasReminder ? (parseTime(body.reminderDate, timezoneOf(db, userID)) ?? null) : null
  let isForChosen: 0 | 1 = body.recipientChoice === pollAudience.chosen ? 1 : 0
  if (previous && keepsAudience(body)) isForChosen = previous.isForChosen
  return {
    title: body.title.trim(),
    text: cleanHtml(body.text ?? ''),
    // The maximum number of answers that a user can select, or 0 for any number.
    choice: hasValue(body.choice) ? 1 : (body.multipleChoice ?? 0),
    isAnonymous: (hasValue(body.anonymous) ? 1 : 0) as 0 | 1,
    deadline: body.deadline || null,
    reminder,
    isReminded: previous?.reminder === reminder ? previous.isReminded : 0,
    isForChosen,
  }
}

const votingRules = ({ choice, isAnonymous }: Pick<PollRow, 'choice' | 'isAnonymous'>) => ({
  choice,
  anonymous: !!isAnonymous,
})

/** Throws if the change would delete votes that the user doesn't know about. */
function requireVotesKept(db: Database, pollID: number, deletesAllVotes: boolean, { kept }: Answers) {
  const keptIDs = kept.map(({ ID }) => ID)
  const lostVotes = votesOf(db, pollID).filter(({ answerID }) => deletesAllVotes || !keptIDs.includes(answerID))
  if (!lostVotes.length) return
  const votesAtStake: VotesAtStake = { votes: deletesAllVotes ? 'all' : 'removed' }
  throw new HttpError(409, 'The answers have changed. Please check them again.', votesAtStake)
}

function writeAnswers(db: Database, pollID: number, { kept, added }: Answers) {
  db.run(
    'DELETE FROM pollAnswers WHERE pollID = ? AND ID NOT IN (SELECT value FROM json_each(?))',
    pollID,
    JSON.stringify(kept.map(({ ID }) => ID)),
  )
  for (const { ID, text } of kept) db.run('UPDATE pollAnswers SET text = ? WHERE ID = ?', text, ID)
  for (const text of added) db.insert('pollAnswers', { pollID, text })
}

function writeRecipients(db: Database, pollID: number, quorlID: number, request: SavePollRequest) {
  db.run('DELETE FROM pollRecipients WHERE pollID = ?', pollID)
  const { recipients: user, groupRecipients: group } = request
  insertForRecipients(db, 'pollRecipients', { pollID }, quorlID, { user, group })
  if (!db.get('SELECT 1 FROM pollRecipients WHERE pollID = ?', pollID)) {
    throw new HttpError(400, 'Please choose who can vote')
  }
}
