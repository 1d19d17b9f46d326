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
  if (!body.title.trim()) throw new HttpError(400, 'Please write what you want to know')
  if (answers.kept.length + answers.added.length < 2) throw new HttpError(400, 'A poll needs at least two answers')
  const rules = readRules(db, userID, body, previous)
  db.transaction(() => {
    const pollID = previous?.ID ?? db.insert('polls', { ...rules, postID, createrID: userID, createTime: unixNow() })
    recordEdit(request, pollRef({ ID: pollID }))
    if (previous) {
      const deletesVotes =
        hasValue(body.deleteReplies) ||
        invalidatesVotes(votingRules(previous), votingRules(rules)) ||
        revealsVotes(db, previous, answers)
      if (body.keepVotes) requireVotesKept(db, pollID, deletesVotes, answers)
      db.update('polls', pollID, rules)
      if (deletesVotes) db.run('DELETE FROM pollVotes WHERE pollID = ?', pollID)
    }
    writeAnswers(db, pollID, answers)
    if (rules.isForChosen && !keepsAudience(body, previous)) writeRecipients(db, pollID, quorlID, body)
  })
}

interface Answers {
  kept: { ID: number; text: string }[]
  added: string[]
}

function readAnswers(db: Database, { stillAnswers = {}, answers }: SavePollRequest, previous?: PollRow): Answers {
  const known = previous ? answersOf(db, previous).map(({ ID }) => ID) : []
  const keptAnswers = Object.entries(stillAnswers).flatMap(([ID, answer]) => {
    const text = answer.trim()
    return text ? { ID: Number(ID), text } : []
  })
  return {
    kept: keptAnswers.filter(({ ID }) => known.includes(ID)),
    // If another user has meanwhile removed an answer that this form keeps, add it again.
    added: [
      ...keptAnswers.filter(({ ID }) => !known.includes(ID)).map(({ text }) => text),
      ...answers.map(answer => answer.trim()).filter(Boolean),
    ],
  }
}

/**
 * Whether removing answers from an anonymous poll would reveal votes. Everybody sees who has voted, so if only one user
 * had to vote again, that user must have chosen a removed answer. While the results are hidden, removing any answer
 * would reveal whether it had votes.
 */
function revealsVotes(db: Database, previous: PollRow, { kept }: Answers): boolean {
  const votes = votesOf(db, previous.ID)
  const answeredCount = new Set(votes.map(({ userID }) => userID)).size
  const isSecret = hidesResults({ anonymous: true, answeredCount })
  const answersAtStake = isSecret ? answersOf(db, previous).map(({ ID }) => ID) : votes.map(({ answerID }) => answerID)
  return !!previous.isAnonymous && !answersAtStake.every(answerID => kept.some(({ ID }) => ID === answerID))
}

const keepsAudience = ({ recipientChoice }: SavePollRequest, previous?: PollRow) =>
  previous && recipientChoice === pollAudience.unchanged

function readRules(db: Database, userID: number, body: SavePollRequest, previous?: PollRow) {
  const reminder = hasValue(body.reminder) ? (parseTime(body.reminderDate, timezoneOf(db, userID)) ?? null) : null
  const isForChosen = body.recipientChoice === pollAudience.chosen ? 1 : 0
  return {
    title: body.title.trim(),
    text: cleanHtml(body.text ?? ''),
    choice: hasValue(body.choice) ? 1 : (body.multipleChoice ?? 0),
    isAnonymous: (hasValue(body.anonymous) ? 1 : 0) as 0 | 1,
    deadline: body.deadline || null,
    reminder,
    isReminded: previous?.reminder === reminder ? previous.isReminded : 0,
    isForChosen: keepsAudience(body, previous) ? previous!.isForChosen : isForChosen,
  }
}

const votingRules = ({ choice, isAnonymous }: Pick<PollRow, 'choice' | 'isAnonymous'>) => ({
  choice,
  anonymous: !!isAnonymous,
})

/** Throws if the change would delete votes that the user doesn't know about. */
function requireVotesKept(db: Database, pollID: number, deletesVotes: boolean, { kept }: Answers) {
  const stays = ({ answerID }: { answerID: number }) => !deletesVotes && kept.some(({ ID }) => ID === answerID)
  if (votesOf(db, pollID).every(stays)) return
  const lostVotes: VotesAtStake = { votes: deletesVotes ? 'all' : 'removed' }
  throw new HttpError(409, 'The answers have changed. Please look at them once more.', lostVotes)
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
    throw new HttpError(400, 'Please choose who may vote')
  }
}
