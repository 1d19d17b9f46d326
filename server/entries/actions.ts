import type { Texts } from '../core/texts.ts'

type Phrase = (texts: Texts, people: number) => string

/**
 * What people do with entries, as their colleagues read it behind the names. The app leads to a new comment where the
 * word holds "comment" or "mention".
 */
const phrases = {
  create: ({ tn }, people) => tn('published it', 'published it', people, 'activity'),
  edit: ({ tn }, people) => tn('changed it', 'changed it', people, 'activity'),
  comment: ({ tn }, people) => tn('wrote a comment', 'wrote a comment', people, 'activity'),
  mention: ({ tn }, people) => tn('mentioned you', 'mentioned you', people, 'activity'),
  decide: ({ tn }, people) => tn('decided on it', 'decided on it', people, 'activity'),
  remind: ({ tn }, people) => tn('reminded you of it', 'reminded you of it', people, 'activity'),
  add: ({ tn }, people) => tn('created it', 'created it', people, 'activity'),
  assign: ({ tn }, people) => tn('gave you this to do', 'gave you this to do', people, 'activity'),
  accept: ({ tn }, people) => tn('accepted it', 'accepted it', people, 'activity'),
  process: ({ tn }, people) => tn('is working on it', 'are working on it', people, 'activity'),
  do: ({ tn }, people) => tn('did it', 'did it', people, 'activity'),
  finish: ({ tn }, people) => tn('confirmed the result', 'confirmed the result', people, 'activity'),
  regress: ({ tn }, people) => tn('asked for another result', 'asked for another result', people, 'activity'),
  reopen: ({ tn }, people) => tn('opened it again', 'opened it again', people, 'activity'),
  cancel: ({ tn }, people) => tn('gave it back', 'gave it back', people, 'activity'),
  dispatch: ({ tn }, people) => tn('handed it out', 'handed it out', people, 'activity'),
  park: ({ tn }, people) => tn('put it on hold', 'put it on hold', people, 'activity'),
  unpark: ({ tn }, people) => tn('takes it up again', 'take it up again', people, 'activity'),
  deadline: ({ tn }, people) => tn('needs it soon', 'need it soon', people, 'activity'),
  escalation: ({ tn }, people) => tn('is still waiting for it', 'are still waiting for it', people, 'activity'),
  invite: ({ tn }, people) => tn('invited you', 'invited you', people, 'activity'),
  maybe: ({ tn }, people) => tn('may come', 'may come', people, 'activity'),
  deny: ({ tn }, people) => tn('can’t come', 'can’t come', people, 'activity'),
  start: ({ tn }, people) => tn('expects you soon', 'expect you soon', people, 'activity'),
  submit: ({ tn }, people) => tn('asks you to approve it', 'ask you to approve it', people, 'activity'),
  approve: ({ tn }, people) => tn('approved it', 'approved it', people, 'activity'),
  decline: ({ tn }, people) => tn('declined it', 'declined it', people, 'activity'),
  review: ({ tn }, people) => tn('needs it reviewed', 'need it reviewed', people, 'activity'),
  discard: ({ tn }, people) => tn('wants to delete it', 'want to delete it', people, 'activity'),
  reminder: ({ tn }, people) => tn('wanted to be reminded', 'wanted to be reminded', people, 'activity'),
} satisfies Record<string, Phrase>

export type Action = keyof typeof phrases

export const phrase = (action: Action, texts: Texts, people = 1): string => phrases[action](texts, people)
