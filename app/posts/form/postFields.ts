import { lang } from '@/i18n/lang.ts'
import type { Choice, FormEntry, FormField } from '@/ui/forms/formFields.ts'
import { orderError } from '@/ui/inputs/periodText.ts'
import type { Id } from '@api/common.ts'
import type { Lock } from '@api/house/entryTypes.ts'
import { postRules, wordsOfPost, type PostAudience, type PostKind } from '@api/posts/posts.ts'
import { postKinds } from '../postKinds.ts'
import { isForSome, type PostForm } from './postForm.ts'

export interface FieldContext {
  kind: PostKind
  quorlID: Id
  /** The state of people who are kept out of this list. */
  lock: Lock | undefined
  /** She may write to some people alone. */
  mayHide: boolean
  /** She may have posts published later. */
  mayPrepare: boolean
  /** She changes words and files of what others have published, and nothing else. */
  onlyMends: boolean
  /** Nobody has been told of it yet. */
  isNew: boolean
  /** When it has gone into the archive, or will. */
  endsOn?: number | null
  hasFiles: boolean
  /** Who reads it even when it is only for some. */
  readersHint: string
  /** Of ideas, by name. */
  categories: string[]
  usedTags: () => string[] | undefined
}

function audience({ public: chosen }: PostForm, { kind, readersHint }: FieldContext): FormField<PostForm> {
  const [label, some] = postKinds[kind]().readers
  return {
    name: 'public',
    type: 'radio',
    label,
    hint: isForSome(chosen) ? readersHint : undefined,
    check: value => Number(value) < 0 && lang.t('This field is required!', 'tasks'),
    options: [
      { value: 2, label: lang.t('Everybody in the hotel', 'tasks') },
      // Both say the same; a post keeps the one that it has.
      { value: (chosen === 1 ? 1 : 0) satisfies PostAudience, label: some },
    ],
  }
}

const inFuture = (time: unknown) => Number(time) * 1000 < Date.now() && lang.t('This time has already passed.', 'news')

function publishing(
  { publishTime }: PostForm,
  { quorlID, mayPrepare, isNew }: FieldContext,
): (FormField<PostForm> | false)[] {
  if (publishTime === 'publication' || (!mayPrepare && publishTime === 'now')) return []
  return [
    {
      name: 'publishTime',
      type: 'radio',
      label: lang.t('When is it published?', 'news'),
      options: [
        { value: 'now', label: lang.t('At once', 'news') },
        { value: 'datetime', label: lang.t('Later', 'news') },
      ],
    },
    publishTime === 'datetime' && {
      name: 'createTime',
      type: 'datetime',
      quorlID,
      label: lang.t('Publish on', 'news'),
      required: true,
      // It may have come out while somebody was changing it.
      check: isNew ? inFuture : undefined,
    },
  ]
}

const endings = (): Choice[] => [
  { value: '', label: lang.t('Each reader archives it', 'news') },
  { value: 'datetime', label: lang.t('On a certain day', 'news') },
  { value: 'time', label: lang.t('After some time', 'news') },
  { value: 'activity', label: lang.t('After some comments', 'news') },
]

function ending(values: PostForm, { quorlID, endsOn }: FieldContext): (FormField<PostForm> | false)[] {
  const { deactivate, deactivateDays, publishTime, createTime } = values
  const begins = publishTime === 'datetime' ? createTime : null
  return [
    { name: 'deactivate', type: 'choice', label: lang.t('Archive', 'news'), options: endings() },
    deactivate === 'datetime' && {
      name: 'deactivateOn',
      type: 'datetime',
      quorlID,
      label: lang.t('Archived on', 'news'),
      required: true,
      // Words can be mended in the archive, too.
      check: time => time !== endsOn && (inFuture(time) || orderError(begins, Number(time))),
    },
    deactivate === 'time' && {
      name: 'deactivateDays',
      type: 'number',
      label: lang.t('Days', 'news'),
      required: true,
      min: 0,
      max: 31,
    },
    deactivate === 'time' && {
      name: 'deactivateHours',
      type: 'number',
      label: lang.t('Hours', 'news'),
      required: true,
      min: 0,
      max: 23,
      check: hours => !hours && !deactivateDays && lang.t('Please enter how long it stays.', 'news'),
    },
    deactivate === 'activity' && {
      name: 'deactivateActivity',
      type: 'number',
      label: lang.t('Comments', 'news'),
      required: true,
      min: 1,
      max: 1000,
    },
  ]
}

/** A handover is always for somebody; of the others one says first whether they are for everybody. */
function readers(values: PostForm, at: FieldContext): (FormField<PostForm> | false)[] {
  const { kind, quorlID, lock, mayHide } = at
  const { needsPeople, usualAudience } = postRules[kind]
  const people = { type: 'people', quorlID, exclusionStates: lock ? [lock] : [] } as const
  const isOpen = (mayHide || usualAudience !== 2) && audience(values, at)
  const recipients = (needsPeople || isForSome(values.public)) && {
    ...people,
    name: 'recipientList' as const,
    users: !wordsOfPost(kind).onlyGroups,
    label: postKinds[kind]().readers[2],
    required: true,
  }
  if (!needsPeople) return [isOpen, recipients]
  return [
    recipients,
    isOpen,
    isForSome(values.public) && {
      ...people,
      name: 'additionalReaders',
      users: false,
      label: lang.t('Other groups that may read it', 'news'),
    },
  ]
}

/** All that the form of a post may ask for, with what is wrong with it, in the order of the page. */
export function postFields(values: PostForm, at: FieldContext): FormEntry<PostForm>[] {
  const { kind, categories, onlyMends } = at
  const words: FormEntry<PostForm>[] = [
    { name: 'title', type: 'text', label: lang.t('Title', 'tasks'), required: true, maxlength: 250 },
    { name: 'text', type: 'slot', label: lang.t('Text', 'news'), required: postRules[kind].needsText || !at.hasFiles },
  ]
  if (onlyMends) return words
  return [
    categories.length > 0 && {
      name: 'categoryName',
      type: 'choice',
      label: lang.t('Category', 'ideas'),
      required: true,
      options: categories.map(value => ({ value, label: value })),
    },
    ...words,
    // What isn't out yet is told of when it is.
    !at.isNew &&
      values.publishTime === 'publication' && {
        name: 'tellsChange',
        type: 'flag',
        label: lang.t('Tell people about this change', 'news'),
      },
    ...readers(values, at),
    ...(wordsOfPost(kind).hasArchive ? [...publishing(values, at), ...ending(values, at)] : []),
    { name: 'tags', type: 'tags', known: at.usedTags, label: lang.t('Tags', 'tasks') },
    at.isNew && {
      name: 'notifies',
      type: 'flag',
      label:
        values.publishTime === 'datetime'
          ? lang.t('Tell people when it is published', 'news')
          : lang.t('Tell people about it now', 'tasks'),
    },
    { name: 'recipientEdit', type: 'flag', label: lang.t('Readers may make changes', 'news') },
  ]
}
