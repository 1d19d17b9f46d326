import { hasValue, type Answer, type Id } from '../../api/common.ts'
import { losesVotes, pollAudience, type SavePollRequest, type VoteRequest, type VotesAtStake } from '../../api/polls.ts'
import { wordsOfPost } from '../../api/posts.ts'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import type { Database } from '../core/data/database.ts'
import { addChosen } from '../core/house/chosen.ts'
import { timezoneOf } from '../core/house/people.ts'
import { sessionOf } from '../core/requests/access.ts'
import { Refusal } from '../core/requests/refusal.ts'
import { id, record, text, textOrNull } from '../core/requests/schemas.ts'
import { readMoment } from '../core/time/period.ts'
import { unixNow } from '../core/time/time.ts'
import { noteEdit } from '../entries/edits.ts'
import { notify } from '../entries/happenings.ts'
import { openEntry } from '../entries/openEntry.ts'
import { cleanHtml } from '../entries/richText.ts'
import { answersOf, isOver, placeOfPoll, pollRow, type PollRow, votersOf, votesOf } from './pollRecord.ts'
import type { PostDescription } from './postDescription.ts'
import { postEntry } from './postKind.ts'
import { postRow, type PostRow } from './rows.ts'

const longestAnswer = 500
const answerText = text(longestAnswer)
const people = { type: 'array', items: id, maxItems: 1000 }
const momentOrNull = { anyOf: [{ type: 'integer', minimum: 0, maximum: 100_000_000_000 }, { type: 'null' }] }
const pollForm = record(
  { subjectID: id, title: text(500), answers: { type: 'array', items: answerText, maxItems: 100 } },
  {
    text: text(100_000),
    multipleChoice: { type: 'integer', minimum: 0, maximum: 100, nullable: true },
    reminderDate: textOrNull(50),
    deadline: momentOrNull,
    recipientChoice: { enum: Object.values(pollAudience) },
    recipients: people,
    groupRecipients: people,
    stillAnswers: { type: 'object', maxProperties: 100, additionalProperties: answerText },
    deleteReplies: { type: 'boolean' },
    keepVotes: { type: 'boolean' },
    editVersion: id,
  },
)

/** Asks the readers of a post. */
export function polls(app: FastifyInstance, description: PostDescription) {
  const { db } = app
  const { kind } = description
  const base = `/${wordsOfPost(kind).path}/poll`

  /** The post, for somebody who looks after it. */
  function openToChange(request: FastifyRequest, ID: Id): PostRow {
    const entry = openEntry(request, { kind, ID: Number(ID), dayID: 0 })
    if (!entry.rights(sessionOf(request).userID).edit) throw new Refusal(403, 'You are not allowed to do this.')
    return postRow(db, entry.ID)!
  }

  /** The poll, if the post still has this one. */
  function openPoll(postID: number, pollID: Id): PollRow {
    const poll = pollRow(db, postID)
    if (poll?.ID !== Number(pollID)) throw new Refusal(404, 'This is no longer there.')
    return poll
  }

  function writeRecipients(pollID: number, quorlID: number, request: SavePollRequest) {
    db.run('DELETE FROM pollRecipients WHERE pollID = ?', pollID)
    const { recipients: user, groupRecipients: group } = request
    addChosen(db, 'pollRecipients', { pollID }, quorlID, { user, group })
    if (!db.get('SELECT 1 FROM pollRecipients WHERE pollID = ?', pollID)) {
      throw new Refusal(400, 'Please choose who may vote')
    }
  }

  function save(
    request: FastifyRequest<{ Body: SavePollRequest }>,
    { ID: postID, quorlID }: PostRow,
    former?: PollRow,
  ): Answer {
    const { body } = request
    const { userID } = sessionOf(request)
    const known = former ? answersOf(db, former).map(({ ID }) => String(ID)) : []
    const still = Object.entries(body.stillAnswers ?? {}).filter(([, answer]) => answer.trim())
    const kept = still.filter(([ID]) => known.includes(ID))
    // What somebody else has taken out, and this form keeps, is there again.
    const back = still.filter(([ID]) => !known.includes(ID)).map(([, answer]) => answer)
    const added = [...back, ...body.answers].map(answer => answer.trim()).filter(Boolean)
    if (!body.title.trim()) throw new Refusal(400, 'Please write what you want to know')
    if (kept.length + added.length < 2) throw new Refusal(400, 'A poll needs at least two answers')

    const reminder = hasValue(body.reminder) ? (readMoment(body.reminderDate, timezoneOf(db, userID)) ?? null) : null
    const { recipientChoice = pollAudience.recipients } = body
    const keepsAudience = former && recipientChoice === pollAudience.unchanged
    const row = {
      title: body.title.trim(),
      text: cleanHtml(body.text ?? ''),
      choice: hasValue(body.choice) ? 1 : (body.multipleChoice ?? 0),
      isAnonymous: (hasValue(body.anonymous) ? 1 : 0) as 0 | 1,
      deadline: body.deadline || null,
      reminder,
      isReminded: former?.reminder === reminder ? former.isReminded : 0,
      isForChosen: keepsAudience ? former.isForChosen : recipientChoice === pollAudience.chosen ? 1 : 0,
    }
    db.transaction(() => {
      const pollID = former?.ID ?? db.insert('polls', { ...row, postID, createrID: userID, createTime: unixNow() })
      noteEdit(request, placeOfPoll({ ID: pollID }))
      if (former) {
        const rulesOf = (one: Pick<PollRow, 'choice' | 'isAnonymous'>) => ({ ...one, anonymous: !!one.isAnonymous })
        const startsAnew = hasValue(body.deleteReplies) || losesVotes(rulesOf(former), rulesOf(row))
        const isKept = ({ answerID }: { answerID: number }) => kept.some(([ID]) => Number(ID) === answerID)
        const votes = votesOf(db, pollID)
        if (body.keepVotes && !votes.every(vote => !startsAnew && isKept(vote))) {
          const stake: VotesAtStake = { votes: startsAnew ? 'all' : 'removed' }
          throw new Refusal(409, 'The answers have changed. Please look at them once more.', stake)
        }
        db.update('polls', pollID, row)
        if (startsAnew) db.run('DELETE FROM pollVotes WHERE pollID = ?', pollID)
        db.run(
          'DELETE FROM pollAnswers WHERE pollID = ? AND ID NOT IN (SELECT value FROM json_each(?))',
          pollID,
          JSON.stringify(kept.map(([ID]) => Number(ID))),
        )
        for (const [ID, answer] of kept) {
          db.run('UPDATE pollAnswers SET text = ? WHERE ID = ? AND pollID = ?', answer.trim(), Number(ID), pollID)
        }
      }
      for (const answer of added) db.insert('pollAnswers', { pollID, text: answer })
      if (row.isForChosen && !keepsAudience) writeRecipients(pollID, quorlID, body)
    })
    return { success: true }
  }

  app.post<{ Body: SavePollRequest }>(`${base}/create`, { schema: { body: pollForm } }, (request): Answer => {
    const post = openToChange(request, request.body.subjectID)
    if (pollRow(db, post.ID)) throw new Refusal(409, 'There is a poll already')
    return save(request, post)
  })

  app.post<{ Body: SavePollRequest }>(`${base}/edit`, { schema: { body: pollForm } }, (request): Answer => {
    const post = openToChange(request, request.body.subjectID)
    const former = pollRow(db, post.ID)
    if (!former) throw new Refusal(404, 'This is no longer there.')
    return save(request, post, former)
  })

  const named = { subjectID: id, pollID: id }
  app.post<{ Body: Pick<VoteRequest, 'subjectID' | 'pollID'> }>(
    `${base}/delete`,
    { schema: { body: record(named) } },
    (request): Answer => {
      const post = openToChange(request, request.body.subjectID)
      db.run('DELETE FROM polls WHERE ID = ?', openPoll(post.ID, request.body.pollID).ID)
      return { success: true }
    },
  )

  app.post<{ Body: VoteRequest }>(
    `${base}/vote`,
    { schema: { body: record({ ...named, answer: { type: 'array', items: id, maxItems: 100 } }) } },
    (request): Answer => {
      const { userID } = sessionOf(request)
      const { subjectID, pollID, answer } = request.body
      const entry = openEntry(request, { kind, ID: Number(subjectID), dayID: 0 })
      const poll = openPoll(entry.ID, pollID)
      const chosen = [...new Set(answer.map(Number))]
      if (!votersOf(db, poll).includes(userID)) throw new Refusal(403, 'You are not allowed to do this.')
      if (isOver(poll)) throw new Refusal(409, 'Voting has ended.')
      if (poll.choice && chosen.length > poll.choice) throw new Refusal(400, 'These are too many answers')
      const known = answersOf(db, poll).map(({ ID }) => ID)
      if (chosen.some(ID => !known.includes(ID))) {
        throw new Refusal(409, 'The answers have changed. Please look at them once more.')
      }
      db.transaction(() => {
        db.run('DELETE FROM pollVotes WHERE pollID = ? AND userID = ?', poll.ID, userID)
        db.run(
          `INSERT INTO pollVotes (pollID, answerID, userID, createTime)
           SELECT pollID, ID, ?2, ?3 FROM pollAnswers WHERE pollID = ?1 AND ID IN (SELECT value FROM json_each(?4))`,
          poll.ID,
          userID,
          unixNow(),
          JSON.stringify(chosen),
        )
      })
      return { success: true }
    },
  )

  app.post<{ Body: { subjectID: Id; pollID: Id; recipientIDs: Id[] } }>(
    `${base}/sendReminder`,
    { schema: { body: record({ ...named, recipientIDs: { ...people, maxItems: 10_000 } }) } },
    (request): Answer => {
      const post = openToChange(request, request.body.subjectID)
      const poll = openPoll(post.ID, request.body.pollID)
      const wanted = new Set(request.body.recipientIDs.map(Number))
      db.transaction(() => remind(db, poll, sessionOf(request).userID, ID => wanted.has(ID)))
      return { success: true }
    },
  )
}

/** Tells those who may vote and haven't. */
function remind(db: Database, poll: PollRow, userID: number, isWanted: (ID: number) => boolean = () => true) {
  const answered = new Set(votesOf(db, poll.ID).map(vote => vote.userID))
  const entry = postEntry(db, postRow(db, poll.postID)!)
  const missing = votersOf(db, poll).filter(ID => !answered.has(ID) && isWanted(ID))
  notify(db, { entry, action: 'remind', userID, text: poll.title }, missing)
}

/** Reminds of the polls whose time has come, each once. */
export function remindOfPolls(db: Database) {
  const due = db.all<PollRow>('SELECT * FROM polls WHERE isReminded = 0 AND reminder <= ?', unixNow())
  for (const poll of due) {
    db.transaction(() => {
      db.run('UPDATE polls SET isReminded = 1 WHERE ID = ?', poll.ID)
      if (!isOver(poll)) remind(db, poll, poll.createrID)
    })
  }
}
