import type { AnyValues } from '@/ui/forms/formFields.ts'
import type { Id } from '@api/common.ts'
import type { BaseVersion } from '../conflicts/useEditConflicts.ts'

/** Data that a draft contains besides the values of the form, if it changes an existing entry. */
export interface DraftChanges {
  /** Names of the fields that the user has changed. Only these are restored from the draft. */
  touched?: string[]
  /** The previous values of these fields as JSON, and the version of the entry that they belong to. */
  former?: Record<string, string>
  editVersion?: Id
}

export const parseFormer = (former: Record<string, string>): AnyValues =>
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
