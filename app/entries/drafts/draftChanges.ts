import type { AnyValues } from '@/ui/forms/formFields.ts'
import type { Id } from '@api/common.ts'
import type { DraftRecord } from '@api/entries/templates.ts'
import type { BaseVersion } from '../conflicts/useEditConflicts.ts'
import { changeOf, type FileChange } from '../uploads/shownFiles.ts'
import { fileNamesOf, type EntryFiles } from './formFiles.ts'

/** The user's changes, which a draft stores besides the values of the form. */
export interface DraftChanges {
  /**
   * Names of the fields that the user has changed. If the draft changes an existing entry, only these are restored. In a
   * new entry, a template that is selected later doesn't overwrite them. Older drafts lack this: then all count as
   * changed.
   */
  touched?: string[]
  /**
   * If the draft changes an existing entry: the previous values of these fields as JSON, and the version of the entry
   * that they belong to.
   */
  former?: Record<string, string>
  editVersion?: Id
}

const parseFormer = (former: Record<string, string>): AnyValues =>
  Object.fromEntries(Object.entries(former).map(([name, text]) => [name, JSON.parse(text)]))

/** Drafts on the server don't store previous values longer than this, in characters of JSON. */
export const maxFormerLength = 2000

/** Collects the user's changes. Previous values longer than `maxLength` are left out. */
export function collectChanges(
  { known, touched }: { known: { value?: BaseVersion<AnyValues> }; touched: () => string[] },
  maxLength = Infinity,
): DraftChanges {
  if (!known.value) return {}
  const { values: baseValues, editVersion } = known.value
  const changedNames = touched()
  const former: Record<string, string> = {}
  for (const name of changedNames) {
    // Undefined if the previous value isn't known.
    const text = JSON.stringify(baseValues[name]) as string | undefined
    if (text !== undefined && text.length <= maxLength) former[name] = text
  }
  return { touched: changedNames, former, editVersion }
}

/** Returns the values that the user has changed. Older drafts don't say which: then all count as changed. */
export function changedValuesIn<Values extends object>(
  draftValues: Partial<Values>,
  { touched }: DraftChanges,
): Partial<Values> {
  if (!touched) return draftValues
  const changedEntries = Object.entries(draftValues).filter(([name]) => touched.includes(name))
  return Object.fromEntries(changedEntries) as Partial<Values>
}

/**
 * Returns the version that the user's changes are based on: the saved entry, but with the previous values of the changed
 * fields. A previous value that the draft doesn't contain is unknown, so any difference from the saved entry is a
 * conflict.
 */
export function baseVersionOf<Saved extends BaseVersion<object>>(
  saved: Saved,
  changedValues: object,
  { former = {}, editVersion = saved.editVersion }: DraftChanges,
): Saved {
  const unchangedEntries = Object.entries(saved.values).filter(([name]) => !(name in changedValues))
  const values = { ...Object.fromEntries(unchangedEntries), ...parseFormer(former) }
  return { ...saved, values, editVersion }
}

/**
 * Returns the changes in a draft on the server, which has the files `draftFiles`. Older drafts don't contain the version
 * that they are based on, nor the changes to the files.
 */
export function changesInDraft(
  { options, createTime, draft }: DraftRecord,
  draftFiles: EntryFiles,
  saved: { editVersion?: Id; found: { files: EntryFiles } },
): DraftChanges & { fileChange: FileChange } {
  const { touched, former } = options
  // If the entry has changed since an older draft was created, 0 stands for an outdated version, so that the next save
  // detects conflicts.
  const hasChangedSince = Number(draft.originalLastChange ?? 0) > createTime
  const editVersion = options.editVersion ?? (hasChangedSince ? 0 : saved.editVersion)
  // As long as nobody has changed the entry since, its current files are those that the user knew.
  const previousNames = editVersion === saved.editVersion ? fileNamesOf(saved.found.files.attachements) : []
  const fileChange = options.fileChange ?? changeOf(previousNames, fileNamesOf(draftFiles.attachements))
  return { touched, former, editVersion, fileChange }
}
