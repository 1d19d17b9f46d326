import { recipientsToJson, type TagInputItem } from '@/core/people/recipients.ts'
import { ajax } from '@/core/requests/ajax.ts'
import type { Answer, Id } from '@api/common.ts'
import { invalidatesVotes, pollAudience, type PollRecord, type SavePollRequest } from '@api/posts/polls.ts'
import { postFormatOf, type PostKind } from '@api/posts/posts.ts'

export interface PollSubject {
  kind: PostKind
  ID: Id
  quorlID: Id
}

/** An answer in the form of a poll. New answers have no ID. */
export interface EditedAnswer {
  ID?: Id
  text: string
}

export interface PollForm {
  title: string
  text: string
  answers: EditedAnswer[]
  /** Maximum number of answers per user; 0 for any number. */
  choice: number
  anonymous: boolean
  recipientOption: number
  recipientList: TagInputItem[]
  deadline: number | null
  reminder: number | null
}

/** Returns the form values of a poll, or those of a new one. */
export const pollFormOf = (poll?: PollRecord): PollForm => ({
  title: poll?.title ?? '',
  text: poll?.text ?? '',
  answers: poll ? poll.answers.map(({ ID, text }) => ({ ID, text })) : [{ text: '' }, { text: '' }, { text: '' }],
  choice: poll?.choice ?? 1,
  anonymous: poll?.anonymous ?? false,
  recipientOption: poll ? pollAudience.unchanged : pollAudience.recipients,
  recipientList: [],
  deadline: poll?.deadline || null,
  reminder: poll?.reminder || null,
})

export const hasText = ({ text }: EditedAnswer) => text.trim() !== ''

/** Formats a time for a request: "@" and Unix seconds, or an empty text. */
const timeParam = (time: number | null) => (time ? `@${time}` : '')

/** Returns the settings of a poll for a request, with the answers that are new. */
function pollRequest(form: PollForm): Omit<SavePollRequest, 'subjectID'> {
  const newAnswers = form.answers.filter(answer => !answer.ID && hasText(answer))
  const isForSelected = form.recipientOption === pollAudience.chosen
  const { user, group } = recipientsToJson(isForSelected ? form.recipientList : [])
  return {
    title: form.title,
    text: form.text,
    answers: newAnswers.map(({ text }) => text),
    choice: form.choice === 1 ? 1 : 0,
    multipleChoice: form.choice > 1 ? form.choice : null,
    anonymous: form.anonymous,
    reminder: form.reminder ? 1 : 0,
    reminderDate: timeParam(form.reminder),
    reminderTime: '',
    deadline: form.deadline,
    deadlineDate: timeParam(form.deadline),
    deadlineTime: '',
    recipientChoice: form.recipientOption,
    recipients: user,
    groupRecipients: group,
  }
}

/** Returns what a request needs in addition if it changes a poll. Answers that it doesn't contain are deleted. */
function changeParams(form: PollForm, previousPoll: PollRecord): Partial<SavePollRequest> {
  const keptAnswers = form.answers.filter(answer => answer.ID && hasText(answer))
  return {
    stillAnswers: Object.fromEntries(keptAnswers.map(({ ID, text }) => [String(ID), text])),
    deleteReplies: invalidatesVotes(previousPoll, form),
    editVersion: previousPoll.editVersion,
  }
}

/** Requests for the poll of a post. */
export function poll(kind: PostKind, subjectID: Id) {
  const basePath = `${postFormatOf(kind).path}/poll`
  const send = (action: string, body: object) => ajax(`${basePath}/${action}`).change<Answer>({ subjectID, ...body })
  return {
    create: (form: PollForm) => send('create', pollRequest(form)),
    edit: (form: PollForm, previousPoll: PollRecord, keepVotes: boolean) =>
      send('edit', { ...pollRequest(form), ...changeParams(form, previousPoll), keepVotes }),
    vote: (pollID: Id, answer: Id[]) => send('vote', { return: '', pollID, answer }),
    delete: (pollID: Id) => send('delete', { pollID: Number(pollID), subjectID: Number(subjectID) }),
    sendReminder: (pollID: Id, recipientIDs: Id[]) =>
      send('sendReminder', { pollID, recipientIDs, time: Math.floor(Date.now() / 1000) }),
  }
}
