import { lang } from '@/i18n/lang.ts'
import { needsWholeNumber, type FieldOption, type FormEntry, type FormField } from '@/ui/forms/formFields.ts'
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

function audienceField({ public: audience }: PostForm, { kind, readersHint }: FieldContext): FormField<PostForm> {
  const { question, onlySelected } = postKinds[kind]().audienceTexts
  return {
    name: 'public',
    type: 'radio',
    label: question,
    hint: isRestricted(audience) ? readersHint : undefined,
    check: value => Number(value) < 0 && lang.t('This field is required!', 'tasks'),
    options: [
      { value: 2, label: lang.t('Everybody in the hotel', 'tasks') },
      // The values 0 and 1 both stand for this option. A post keeps the value that it has.
      { value: (audience === 1 ? 1 : 0) satisfies PostAudience, label: onlySelected },
    ],
  }
}

const pastTimeError = (time: unknown) =>
  Number(time) * 1000 < Date.now() && lang.t('This time has already passed.', 'news')

/** Returns the fields for when to publish a post. */
function publishingFields(
  { publishTime }: PostForm,
  { quorlID, maySchedule, isNew }: FieldContext,
): FormField<PostForm>[] {
  const isPublished = publishTime === 'publication'
  // A post that is scheduled already shows its time, even if this user may not schedule posts.
  const mayChoose = maySchedule || publishTime === 'datetime'
  if (isPublished || !mayChoose) return []

  const choice: FormField<PostForm> = {
    name: 'publishTime',
    type: 'radio',
    label: lang.t('When should it be published?', 'news'),
    options: [
      { value: 'now', label: lang.t('At once', 'news') },
      { value: 'datetime', label: lang.t('Later', 'news') },
    ],
  }
  if (publishTime === 'now') return [choice]
  return [
    choice,
    {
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
  { value: '', label: lang.t('Readers archive it themselves', 'news') },
  { value: 'datetime', label: lang.t('On a specific day', 'news') },
  { value: 'time', label: lang.t('After some time', 'news') },
  { value: 'activity', label: lang.t('After a number of comments', 'news') },
]

/** Returns the fields for when to archive a post automatically. */
function archiveFields(values: PostForm, context: FieldContext): FormField<PostForm>[] {
  const choice: FormField<PostForm> = {
    name: 'deactivate',
    type: 'choice',
    label: lang.t('Archive', 'news'),
    options: archiveOptions(),
  }
  switch (values.deactivate) {
    case 'datetime':
      return [choice, archiveDateField(values, context)]
    case 'time':
      return [choice, ...archiveDelayFields(values)]
    case 'activity':
      return [
        choice,
        {
          name: 'deactivateActivity',
          type: 'number',
          label: lang.t('Comments', 'news'),
          required: true,
          min: 1,
          max: 1000,
          check: needsWholeNumber,
        },
      ]
    default:
      return [choice]
  }
}

function archiveDateField(
  { publishTime, createTime }: PostForm,
  { quorlID, archivedOn }: FieldContext,
): FormField<PostForm> {
  const publishedOn = publishTime === 'datetime' ? createTime : null
  return {
    name: 'deactivateOn',
    type: 'datetime',
    quorlID,
    label: lang.t('Archived on', 'news'),
    required: true,
    check: time => {
      // Accept the time of a post that is already archived, so that it can still be corrected.
      if (time === archivedOn) return false
      return pastTimeError(time) || periodOrderError(publishedOn, Number(time))
    },
  }
}

const archiveDelayFields = ({ deactivateDays }: PostForm): FormField<PostForm>[] => [
  {
    name: 'deactivateDays',
    type: 'number',
    label: lang.t('Days', 'news'),
    required: true,
    min: 0,
    max: 31,
    check: needsWholeNumber,
  },
  {
    name: 'deactivateHours',
    type: 'number',
    label: lang.t('Hours', 'news'),
    required: true,
    min: 0,
    max: 23,
    check(hours) {
      if (!hours && !deactivateDays) return lang.t('Please enter how long to show it.', 'news')
      return needsWholeNumber(hours)
    },
  },
]

/**
 * Returns the fields that determine who can read a post. Handovers always have recipients. For other posts, the user
 * first selects whether they are for everybody.
 */
function readerFields(values: PostForm, context: FieldContext): (FormField<PostForm> | false)[] {
  const { kind, quorlID, lock, mayRestrict, isNew } = context
  const { needsRecipients, defaultAudience } = postRules[kind]
  const exclusionStates = lock ? [lock] : []
  const isForSome = isRestricted(values.public)
  // Without the right to restrict their readers, users can only publish ideas for everybody, so there is nothing to
  // select. But if they had this right before, their draft may be for some people. The server rejects it until they
  // select everybody.
  const isForEverybody = values.public === 2
  const choosesAudience = mayRestrict || isRestricted(defaultAudience) || (isNew && !isForEverybody)
  const audience = choosesAudience && audienceField(values, context)
  const recipients: FormField<PostForm> = {
    name: 'recipientList',
    type: 'people',
    quorlID,
    exclusionStates,
    users: !postFormatOf(kind).onlyGroups,
    label: postKinds[kind]().audienceTexts.recipients,
    required: true,
  }
  if (!needsRecipients) return [audience, isForSome && recipients]
  return [
    recipients,
    audience,
    isForSome && {
      name: 'additionalReaders',
      type: 'people',
      quorlID,
      exclusionStates,
      users: false,
      label: lang.t('Other groups that can read it', 'news'),
    },
  ]
}

/** Returns the fields that the form of a post may have, with their validation, in the order of the page. */
export function postFields(values: PostForm, context: FieldContext): FormEntry<PostForm>[] {
  const { kind, categories, onlyCorrects, isNew, hasFiles, usedTags } = context
  const needsText = postRules[kind].needsText || !hasFiles
  const contentFields: FormEntry<PostForm>[] = [
    { name: 'title', type: 'text', label: lang.t('Title', 'tasks'), required: true, maxlength: 250 },
    { name: 'text', type: 'slot', label: lang.t('Text', 'news'), required: needsText },
  ]
  if (onlyCorrects) return contentFields

  const { hasArchive } = postFormatOf(kind)
  const isPublished = values.publishTime === 'publication'
  const isScheduled = values.publishTime === 'datetime'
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
    !isNew &&
      isPublished && { name: 'tellsChange', type: 'flag', label: lang.t('Notify people about this change', 'news') },
    ...readerFields(values, context),
    ...(hasArchive ? publishingFields(values, context) : []),
    ...(hasArchive ? archiveFields(values, context) : []),
    { name: 'tags', type: 'tags', known: usedTags, label: lang.t('Tags', 'tasks') },
    isNew && {
      name: 'notifies',
      type: 'flag',
      label: isScheduled ? lang.t('Notify people when it’s published', 'news') : lang.t('Notify people now', 'tasks'),
    },
    { name: 'recipientEdit', type: 'flag', label: lang.t('Readers can make changes', 'news') },
  ]
}
