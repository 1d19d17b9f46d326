import type { AnyValues } from '@/ui/forms/formFields.ts'
import type { Id } from '@api/common.ts'
import type { Known } from '../conflicts/useOthers.ts'

/** The user's changes to an entry, so that they can be continued on another device. */
export interface DraftChanges {
  /** Names of the fields that the user has changed. The others may be changed by others, too. */
  touched?: string[]
  /** The previous values of these fields as JSON, and the version they belong to. */
  former?: Record<string, string>
  editVersion?: Id
}

export const parseFormer = (former: Record<string, string>): AnyValues =>
  Object.fromEntries(Object.entries(former).map(([name, text]) => [name, JSON.parse(text)]))

/** Drafts don't store previous values longer than this. */
export const maxFormerLength = 2000

/** Collects the user's changes. Previous values longer than `maxLength` are left out. */
export function collectChanges(
  { known, touched }: { known: { value?: Known<AnyValues> }; touched: () => string[] },
  maxLength = Infinity,
): DraftChanges {
  if (!known.value) return {}
  const { values, editVersion } = known.value
  const changedNames = touched()
  const texts = changedNames.map(name => [name, JSON.stringify(values[name])] as const)
  return {
    touched: changedNames,
    former: Object.fromEntries(texts.filter(([, text]) => text?.length <= maxLength)),
    editVersion,
  }
}
