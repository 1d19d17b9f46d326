import { hasValue } from '../../api/common.ts'
import {
  hidesResults,
  losesVotes,
  pollAudience,
  type SavePollRequest,
  type VotesAtStake,
} from '../../api/posts/polls.ts'
import type { FastifyRequest } from 'fastify'
import type { Database } from '../core/data/database.ts'
import { addChosen } from '../core/house/chosen.ts'
import { timezoneOf } from '../core/house/people.ts'
import { sessionOf } from '../core/house/access.ts'
import { Refusal } from '../core/refusal.ts'
import { readMoment } from '../core/time/period.ts'
import { unixNow } from '../core/time/time.ts'
import { noteEdit } from '../entries/editing/edits.ts'
import { cleanHtml } from '../entries/richText.ts'
import { answersOf, placeOfPoll, votesOf, type PollRow } from './pollRecord.ts'
import type { PostRow } from './rows.ts'

/** Keeps the poll of a post as its form says: a new one, or what becomes of the former. */
export function savePoll(
  request: FastifyRequest<{ Body: SavePollRequest }>,
  { ID: postID, quorlID }: PostRow,
  former?: PollRow,
) {
  const { body, server } = request
  const { db } = server
  const { userID } = sessionOf(request)
  const answers = readAnswers(db, body, former)
  if (!body.title.trim()) throw new Refusal(400, 'Please write what you want to know')
  if (answers.kept.length + answers.added.length < 2) throw new Refusal(400, 'A poll needs at least two answers')
  const rules = readRules(db, userID, body, former)
  db.transaction(() => {
    const pollID = former?.ID ?? db.insert('polls', { ...rules, postID, createrID: userID, createTime: unixNow() })
    noteEdit(request, placeOfPoll({ ID: pollID }))
    if (former) {
      const startsAnew =
        hasValue(body.deleteReplies) || losesVotes(votingOf(former), votingOf(rules)) || tellsVotes(db, former, answers)
      if (body.keepVotes) requireVotes(db, pollID, startsAnew, answers)
      db.update('polls', pollID, rules)
      if (startsAnew) db.run('DELETE FROM pollVotes WHERE pollID = ?', pollID)
    }
    writeAnswers(db, pollID, answers)
    if (rules.isForChosen && !keepsAudience(body, former)) writeRecipients(db, pollID, quorlID, body)
  })
}

interface Answers {
  kept: { ID: number; text: string }[]
  added: string[]
}

function readAnswers(db: Database, { stillAnswers = {}, answers }: SavePollRequest, former?: PollRow): Answers {
  const known = former ? answersOf(db, former).map(({ ID }) => ID) : []
  const still = Object.entries(stillAnswers).flatMap(([ID, answer]) => {
    const text = answer.trim()
    return text ? { ID: Number(ID), text } : []
  })
  return {
    kept: still.filter(({ ID }) => known.includes(ID)),
    // What somebody else has taken out, and this form keeps, is there again.
    added: [
      ...still.filter(({ ID }) => !known.includes(ID)).map(({ text }) => text),
      ...answers.map(answer => answer.trim()).filter(Boolean),
    ],
  }
}

/**
 * Everybody sees who has voted: whoever alone has to vote anew would have chosen what was taken out. While no results show, not
 * even that nobody has chosen it is told.
 */
function tellsVotes(db: Database, former: PollRow, { kept }: Answers): boolean {
  const votes = votesOf(db, former.ID)
  const answeredCount = new Set(votes.map(({ userID }) => userID)).size
  const isSecret = hidesResults({ anonymous: true, answeredCount })
  const atStake = isSecret ? answersOf(db, former).map(({ ID }) => ID) : votes.map(({ answerID }) => answerID)
  return !!former.isAnonymous && !atStake.every(answerID => kept.some(({ ID }) => ID === answerID))
}

const keepsAudience = ({ recipientChoice }: SavePollRequest, former?: PollRow) =>
  former && recipientChoice === pollAudience.unchanged

function readRules(db: Database, userID: number, body: SavePollRequest, former?: PollRow) {
  const reminder = hasValue(body.reminder) ? (readMoment(body.reminderDate, timezoneOf(db, userID)) ?? null) : null
  const isForChosen = body.recipientChoice === pollAudience.chosen ? 1 : 0
  return {
    title: body.title.trim(),
    text: cleanHtml(body.text ?? ''),
    choice: hasValue(body.choice) ? 1 : (body.multipleChoice ?? 0),
    isAnonymous: (hasValue(body.anonymous) ? 1 : 0) as 0 | 1,
    deadline: body.deadline || null,
    reminder,
    isReminded: former?.reminder === reminder ? former.isReminded : 0,
    isForChosen: keepsAudience(body, former) ? former!.isForChosen : isForChosen,
  }
}

const votingOf = ({ choice, isAnonymous }: Pick<PollRow, 'choice' | 'isAnonymous'>) => ({
  choice,
  anonymous: !!isAnonymous,
})

/** Refuses what would cost votes that the form didn't know of. */
function requireVotes(db: Database, pollID: number, startsAnew: boolean, { kept }: Answers) {
  const stays = ({ answerID }: { answerID: number }) => !startsAnew && kept.some(({ ID }) => ID === answerID)
  if (votesOf(db, pollID).every(stays)) return
  const stake: VotesAtStake = { votes: startsAnew ? 'all' : 'removed' }
  throw new Refusal(409, 'The answers have changed. Please look at them once more.', stake)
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
  addChosen(db, 'pollRecipients', { pollID }, quorlID, { user, group })
  if (!db.get('SELECT 1 FROM pollRecipients WHERE pollID = ?', pollID)) {
    throw new Refusal(400, 'Please choose who may vote')
  }
}
