import { lang } from '@/i18n/lang.ts'
import type { FieldOption, FormEntry, FormField } from '@/ui/forms/formFields.ts'
import { periodOrderError } from '@/ui/inputs/periodText.ts'
import type { Id } from '@api/common.ts'
import type { Lock } from '@api/org/entryTypes.ts'
import { postRules, postFormatOf, type PostAudience, type PostKind } from '@api/posts/posts.ts'
import { postKinds } from '../postKinds.ts'
import { isRestricted, type PostForm } from './postForm.ts'

export interface FieldContext {
  kind: PostKind
  quorlID: Id
  /** Users in this state have no access to this kind of post, so they can't be recipients. */
  lock: Lock | undefined
  /** Whether the user may write to selected recipients only. */
  mayRestrict: boolean
  /** Whether the user may schedule posts. */
  maySchedule: boolean
  /** Whether the user may only correct the text and files, because somebody else has published the post. */
  onlyCorrects: boolean
  /** Whether the post hasn't been sent yet, so nobody has been notified. */
  isNew: boolean
  /** When the post was archived, or will be. */
  archivedOn?: number | null
  hasFiles: boolean
  /** Text that says who can read a post even if it is only for selected recipients. */
  readersHint: string
  /** Names of the categories for ideas. */
  categories: string[]
  usedTags: () => string[] | undefined
}

function audienceField({ public: chosen }: PostForm, { kind, readersHint }: FieldContext): FormField<PostForm> {
  const [label, some] = postKinds[kind]().readers
  return {
    name: 'public',
    type: 'radio',
    label,
    hint: isRestricted(chosen) ? readersHint : undefined,
    check: value => Number(value) < 0 && lang.t('This field is required!', 'tasks'),
    options: [
      { value: 2, label: lang.t('Everybody in the hotel', 'tasks') },
      // The values 0 and 1 both stand for this option. A post keeps the value that it has.
      { value: (chosen === 1 ? 1 : 0) satisfies PostAudience, label: some },
    ],
  }
}

const pastTimeError = (time: unknown) =>
  Number(time) * 1000 < Date.now() && lang.t('This time has already passed.', 'news')

function publishingFields(
  { publishTime }: PostForm,
  { quorlID, maySchedule, isNew }: FieldContext,
): (FormField<PostForm> | false)[] {
  if (publishTime === 'publication' || (!maySchedule && publishTime === 'now')) return []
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
      // Check the time of new posts only: an existing one may be published while the user is editing it.
      check: isNew ? pastTimeError : undefined,
    },
  ]
}

const archiveOptions = (): FieldOption[] => [
  { value: '', label: lang.t('Each reader archives it', 'news') },
  { value: 'datetime', label: lang.t('On a certain day', 'news') },
  { value: 'time', label: lang.t('After some time', 'news') },
  { value: 'activity', label: lang.t('After some comments', 'news') },
]

function archiveFields(values: PostForm, { quorlID, archivedOn }: FieldContext): (FormField<PostForm> | false)[] {
  const { deactivate, deactivateDays, publishTime, createTime } = values
  const begins = publishTime === 'datetime' ? createTime : null
  return [
    { name: 'deactivate', type: 'choice', label: lang.t('Archive', 'news'), options: archiveOptions() },
    deactivate === 'datetime' && {
      name: 'deactivateOn',
      type: 'datetime',
      quorlID,
      label: lang.t('Archived on', 'news'),
      required: true,
      // Accept the time of a post that is already archived, so that it can still be corrected.
      check: time => time !== archivedOn && (pastTimeError(time) || periodOrderError(begins, Number(time))),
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

/**
 * Returns the fields that determine who can read a post. Handovers always have recipients. For other posts, the user
 * first selects whether they are for everybody.
 */
function readerFields(values: PostForm, at: FieldContext): (FormField<PostForm> | false)[] {
  const { kind, quorlID, lock, mayRestrict } = at
  const { needsRecipients, defaultAudience } = postRules[kind]
  const people = { type: 'people', quorlID, exclusionStates: lock ? [lock] : [] } as const
  const isOpen = (mayRestrict || defaultAudience !== 2) && audienceField(values, at)
  const recipients = (needsRecipients || isRestricted(values.public)) && {
    ...people,
    name: 'recipientList' as const,
    users: !postFormatOf(kind).onlyGroups,
    label: postKinds[kind]().readers[2],
    required: true,
  }
  if (!needsRecipients) return [isOpen, recipients]
  return [
    recipients,
    isOpen,
    isRestricted(values.public) && {
      ...people,
      name: 'additionalReaders',
      users: false,
      label: lang.t('Other groups that may read it', 'news'),
    },
  ]
}

/** Returns the fields that the form of a post may have, with their validation, in the order of the page. */
export function postFields(values: PostForm, at: FieldContext): FormEntry<PostForm>[] {
  const { kind, categories, onlyCorrects } = at
  const contentFields: FormEntry<PostForm>[] = [
    { name: 'title', type: 'text', label: lang.t('Title', 'tasks'), required: true, maxlength: 250 },
    { name: 'text', type: 'slot', label: lang.t('Text', 'news'), required: postRules[kind].needsText || !at.hasFiles },
  ]
  if (onlyCorrects) return contentFields
  return [
    categories.length > 0 && {
      name: 'categoryName',
      type: 'choice',
      label: lang.t('Category', 'ideas'),
      required: true,
      options: categories.map(value => ({ value, label: value })),
    },
    ...contentFields,
    // Before a post is published, there is nobody to notify of changes.
    !at.isNew &&
      values.publishTime === 'publication' && {
        name: 'tellsChange',
        type: 'flag',
        label: lang.t('Tell people about this change', 'news'),
      },
    ...readerFields(values, at),
    ...(postFormatOf(kind).hasArchive ? [...publishingFields(values, at), ...archiveFields(values, at)] : []),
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
