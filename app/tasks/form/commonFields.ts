/*
 * Builds the descriptions of form fields. These are functions, not constants, so the texts are
 * looked up when a form asks for its fields and not when the module loads. Labels, hints and
 * people options that differ between forms are passed in.
 */
import { roomLocations } from '@/core/org/trees.ts'
import { lang } from '@/i18n/lang.ts'
import type { RecipientsOptions } from '@/ui/search/recipientsSearch.ts'
import type { Id } from '@api/common.ts'

// Fields that the forms of tasks and appointments share.

export const titleField = (label: string) => ({
  name: 'headline' as const,
  type: 'text' as const,
  label,
  required: true,
  maxlength: 250,
  reasons: { HEADLINE_TOO_LONG: lang.t('This title is too long.', 'tasks') },
})

export const locationField = (quorlID: Id) => ({
  name: 'location' as const,
  type: 'tree' as const,
  label: lang.t('Where?', 'tasks'),
  tree: roomLocations,
  quorlID,
  max: 0,
  freetext: true,
})

/**
 * `people` is spread first, so that it can't override the name, type, label or reasons set here.
 */
export const recipientsField = (people: RecipientsOptions, label: string) => ({
  ...people,
  name: 'recipientList' as const,
  type: 'people' as const,
  label,
  reasons: {
    NO_VALID_USER_LEFT: lang.t('All recipient accounts are deactivated. Please select different recipients.', 'tasks'),
  },
})

export const readersField = (hint?: string) => ({
  name: 'public' as const,
  type: 'radio' as const,
  label: lang.t('Who can see this entry?', 'tasks'),
  hint,
  required: true,
  options: [
    { value: true, label: lang.t('Everybody in the hotel', 'tasks') },
    { value: false, label: lang.t('Only the people involved', 'tasks') },
  ],
})

/**
 * Responsibility goes to one person: groups are off and `max` is 1, whatever `people` says, since
 * both come after the spread.
 */
export const newCreaterField = (people: RecipientsOptions) => ({
  ...people,
  name: 'newCreater' as const,
  type: 'people' as const,
  groups: false,
  max: 1,
  label: lang.t('Who is responsible from now on?', 'tasks'),
  hint: lang.t('The author no longer works here.', 'tasks'),
})
