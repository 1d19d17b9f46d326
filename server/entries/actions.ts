import type { Texts } from '../core/texts.ts'

type Phrase = (texts: Texts, names: { '%names': string }) => string

/**
 * What people have done with entries. The names stand behind, so that no language has to know there whether they are
 * one or several, men or women.
 */
const phrases = {
  create: ({ t }, names) => t('Published by %names', 'activity', names),
  edit: ({ t }, names) => t('Changed by %names', 'activity', names),
  comment: ({ t }, names) => t('Comment by %names', 'activity', names),
  mention: ({ t }, names) => t('Mentions you: %names', 'activity', names),
  decide: ({ t }, names) => t('Decided by %names', 'activity', names),
  remind: ({ t }, names) => t('Reminder from %names', 'activity', names),
  add: ({ t }, names) => t('Created by %names', 'activity', names),
  assign: ({ t }, names) => t('Assigned to you by %names', 'activity', names),
  accept: ({ t }, names) => t('Accepted by %names', 'activity', names),
  process: ({ t }, names) => t('In progress: %names', 'activity', names),
  do: ({ t }, names) => t('Done by %names', 'activity', names),
  finish: ({ t }, names) => t('Result confirmed by %names', 'activity', names),
  regress: ({ t }, names) => t('Another result wanted by %names', 'activity', names),
  reopen: ({ t }, names) => t('Reopened by %names', 'activity', names),
  cancel: ({ t }, names) => t('Given back by %names', 'activity', names),
  dispatch: ({ t }, names) => t('Handed out by %names', 'activity', names),
  park: ({ t }, names) => t('Put on hold by %names', 'activity', names),
  unpark: ({ t }, names) => t('Taken up again by %names', 'activity', names),
  deadline: ({ t }) => t('Due soon', 'activity'),
  due: ({ t }) => t('Due now', 'activity'),
  escalation: ({ t }) => t('Still to be done', 'activity'),
  invite: ({ t }, names) => t('Invitation from %names', 'activity', names),
  maybe: ({ t }, names) => t('May come: %names', 'activity', names),
  deny: ({ t }, names) => t('Can’t come: %names', 'activity', names),
  start: ({ t }, names) => t('Begins soon, with %names', 'activity', names),
  submit: ({ t }, names) => t('Approval wanted by %names', 'activity', names),
  approve: ({ t }, names) => t('Approved by %names', 'activity', names),
  decline: ({ t }, names) => t('Declined by %names', 'activity', names),
  review: ({ t }, names) => t('Review wanted by %names', 'activity', names),
  discard: ({ t }, names) => t('Deletion wanted by %names', 'activity', names),
  reminder: ({ t }, names) => t('Reminder for %names', 'activity', names),
} satisfies Record<string, Phrase>

export type Action = keyof typeof phrases

/** What is said of a deadline, by nobody: it stands beside what people have done. */
export const ofDeadlines: readonly Action[] = ['deadline', 'due', 'escalation']

export const phrase = (action: Action, texts: Texts, names: string): string =>
  phrases[action](texts, { '%names': names })
