import type { Answer, Id } from '../../api/common.ts'
import { pollAudience, type SavePollRequest, type VoteRequest } from '../../api/posts/polls.ts'
import { postFormatOf } from '../../api/posts/posts.ts'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import type { Database } from '../core/data/database.ts'
import { sessionOf } from '../core/org/access.ts'
import { HttpError } from '../core/httpError.ts'
import {
  idSchema,
  objectSchema,
  scalarSchema,
  stringSchema,
  nullableStringSchema,
  unused,
} from '../core/requests/schemas.ts'
import { unixNow } from '../core/time/time.ts'
import type { EntryRef } from '../entries/entry.ts'
import { requestAction, resolveActionRequests } from '../entries/notifications/notify.ts'
import { requireEntry } from '../entries/requireEntry.ts'
import { findReader } from '../entries/readers.ts'
import { answersOf, isOver, pollRow, type PollRow, votersOf, votesOf } from './pollRecord.ts'
import type { PostDescription } from './postDescription.ts'
import { postEntry } from './postKind.ts'
import { postRow, type PostRow } from './rows.ts'
import { savePoll } from './savePoll.ts'

const maxAnswerLength = 500
const answerText = stringSchema(maxAnswerLength)
const people = { type: 'array', items: idSchema, maxItems: 1000 }
const timeOrNull = { anyOf: [{ type: 'integer', minimum: 0, maximum: 100_000_000_000 }, { type: 'null' }] }
const pollForm = objectSchema<SavePollRequest>(
  { subjectID: idSchema, title: stringSchema(500), answers: { type: 'array', items: answerText, maxItems: 100 } },
  {
    text: stringSchema(100_000),
    choice: scalarSchema,
    anonymous: scalarSchema,
    reminder: scalarSchema,
    multipleChoice: { type: 'integer', minimum: 0, maximum: 100, nullable: true },
    reminderDate: nullableStringSchema(50),
    deadline: timeOrNull,
    recipientChoice: { enum: Object.values(pollAudience) },
    recipients: people,
    groupRecipients: people,
    stillAnswers: { type: 'object', maxProperties: 100, additionalProperties: answerText },
    deleteReplies: { type: 'boolean' },
    keepVotes: { type: 'boolean' },
    editVersion: idSchema,
    reminderTime: unused,
    deadlineDate: unused,
    deadlineTime: unused,
  },
)

/** Routes for polls in posts of one kind. */
export function pollRoutes(app: FastifyInstance, description: PostDescription) {
  const { db } = app
  const { kind } = description
  const base = `/${postFormatOf(kind).path}/poll`

  /** Returns the post, or throws if the user may not manage it. */
  function requireManagedPost(request: FastifyRequest, ID: Id): PostRow {
    const entry = requireEntry(request, { kind, ID: Number(ID), dayID: 0 })
    if (!entry.rights(sessionOf(request).userID).close)
      throw new HttpError(403, 'You don’t have permission to do this.')
    return postRow(db, entry.ID)!
  }

  /** Returns the poll of a post, or throws if it was deleted or replaced by another one. */
  function requirePoll(postID: number, pollID: Id): PollRow {
    const poll = pollRow(db, postID)
    if (poll?.ID !== Number(pollID)) throw new HttpError(404, 'This no longer exists.')
    return poll
  }

  app.post(`${base}/create`, { schema: { body: pollForm } }, (request): Answer => {
    const post = requireManagedPost(request, request.body.subjectID)
    if (pollRow(db, post.ID)) throw new HttpError(409, 'There is already a poll')
    savePoll(request, post)
    db.transaction(() => {
      const poll = pollRow(db, post.ID)!
      // Users who haven't read the post yet will find the poll in it.
      requestVotes(db, poll, sessionOf(request).userID, voterID => hasReadPost(db, post, voterID))
    })
    return { success: true }
  })

  app.post(`${base}/edit`, { schema: { body: pollForm } }, (request): Answer => {
    const post = requireManagedPost(request, request.body.subjectID)
    const previous = pollRow(db, post.ID)
    if (!previous) throw new HttpError(404, 'This no longer exists.')
    const votedUsers = new Set(votesOf(db, previous.ID).map(({ userID }) => userID))
    // If the poll had ended and continues, everybody counts as a new voter.
    const previousVoters = isOver(previous) ? [] : votersOf(db, previous)
    db.transaction(() => {
      savePoll(request, post, previous)
      const poll = pollRow(db, post.ID)!
      if (isOver(poll)) return resolveVoteRequests(db, post)
      const voters = votersOf(db, poll)
      const excludedUsers = previousVoters.filter(userID => !voters.includes(userID))
      resolveVoteRequests(db, post, excludedUsers)
      requestVotes(db, poll, sessionOf(request).userID, voterID => {
        // Users whose votes were deleted by this change have to vote again.
        if (votedUsers.has(voterID)) return true
        return !previousVoters.includes(voterID) && hasReadPost(db, post, voterID)
      })
    })
    return { success: true }
  })

  const pollIDs = { subjectID: idSchema, pollID: idSchema }
  app.post(
    `${base}/delete`,
    { schema: { body: objectSchema<Pick<VoteRequest, 'subjectID' | 'pollID'>>(pollIDs) } },
    (request): Answer => {
      const post = requireManagedPost(request, request.body.subjectID)
      db.transaction(() => {
        const poll = requirePoll(post.ID, request.body.pollID)
        db.run('DELETE FROM polls WHERE ID = ?', poll.ID)
        resolveVoteRequests(db, post)
      })
      return { success: true }
    },
  )

  app.post(
    `${base}/vote`,
    {
      schema: {
        body: objectSchema<VoteRequest>(
          { ...pollIDs, answer: { type: 'array', items: idSchema, maxItems: 100 } },
          { return: unused },
        ),
      },
    },
    (request): Answer => {
      const { subjectID, pollID, answer } = request.body
      const entry = requireEntry(request, { kind, ID: Number(subjectID), dayID: 0 })
      const { userID } = sessionOf(request)
      const answerIDs = [...new Set(answer.map(Number))]
      db.transaction(() => {
        vote(db, requirePoll(entry.ID, pollID), userID, answerIDs)
        resolveVoteRequests(db, entry, [userID])
      })
      return { success: true }
    },
  )

  app.post(
    `${base}/sendReminder`,
    {
      schema: {
        body: objectSchema<{ subjectID: Id; pollID: Id; recipientIDs: Id[] }>({
          ...pollIDs,
          recipientIDs: { ...people, maxItems: 10_000 },
        }),
      },
    },
    (request): Answer => {
      const post = requireManagedPost(request, request.body.subjectID)
      const poll = requirePoll(post.ID, request.body.pollID)
      if (isOver(poll)) throw new HttpError(409, 'Voting has ended.')
      const selectedUsers = new Set(request.body.recipientIDs.map(Number))
      db.transaction(() => requestVotes(db, poll, sessionOf(request).userID, voterID => selectedUsers.has(voterID)))
      return { success: true }
    },
  )
}

const hasReadPost = (db: Database, { kind, ID }: PostRow, userID: number): boolean =>
  !!findReader(db, { kind, ID, dayID: 0 }, userID)?.readTime

/** Stores a user's vote, which replaces the previous one. */
function vote(db: Database, poll: PollRow, userID: number, answerIDs: number[]) {
  if (!votersOf(db, poll).includes(userID)) throw new HttpError(403, 'You don’t have permission to do this.')
  if (isOver(poll)) throw new HttpError(409, 'Voting has ended.')
  if (poll.choice && answerIDs.length > poll.choice) throw new HttpError(400, 'You have chosen too many answers')
  const validIDs = answersOf(db, poll).map(({ ID }) => ID)
  if (answerIDs.some(ID => !validIDs.includes(ID))) {
    throw new HttpError(409, 'The answers have changed. Please check them again.')
  }
  db.transaction(() => {
    db.run('DELETE FROM pollVotes WHERE pollID = ? AND userID = ?', poll.ID, userID)
    db.run(
      `INSERT INTO pollVotes (pollID, answerID, userID, createTime)
       SELECT pollID, ID, ?2, ?3 FROM pollAnswers WHERE pollID = ?1 AND ID IN (SELECT value FROM json_each(?4))`,
      poll.ID,
      userID,
      unixNow(),
      JSON.stringify(answerIDs),
    )
  })
}

/**
 * Requests a vote from users who may vote and haven't yet, unless the poll has ended. With `isIncluded`, only from
 * those for whom it returns true.
 */
function requestVotes(
  db: Database,
  poll: PollRow,
  userID: number,
  isIncluded: (voterID: number) => boolean = () => true,
) {
  if (isOver(poll)) return
  const votedUsers = new Set(votesOf(db, poll.ID).map(vote => vote.userID))
  const entry = postEntry(db, postRow(db, poll.postID)!)
  const missingVoters = votersOf(db, poll).filter(voterID => !votedUsers.has(voterID) && isIncluded(voterID))
  requestAction(db, { entry, action: 'vote', userID, text: poll.title }, missingVoters)
}

/** Resolves the notifications that request a vote, for all users or only for `people`. */
const resolveVoteRequests = (db: Database, { kind, ID }: Pick<EntryRef, 'kind' | 'ID'>, people?: number[]) =>
  resolveActionRequests(db, { kind, ID, dayID: 0 }, { people, actions: ['vote'] })

/** Sends the due reminders of polls to users who haven't voted. Each poll has only one reminder. */
export function remindOfPolls(db: Database) {
  const due = db.all<PollRow>('SELECT * FROM polls WHERE isReminded = 0 AND reminder <= ?', unixNow())
  for (const poll of due) {
    db.transaction(() => {
      db.run('UPDATE polls SET isReminded = 1 WHERE ID = ?', poll.ID)
      requestVotes(db, poll, poll.createrID)
    })
  }
}
