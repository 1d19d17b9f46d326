import type { AnyValues } from '@/ui/forms/formFields.ts'
import type { Id } from '@api/common.ts'
import type { Known } from '../conflicts/useOthers.ts'

/** How far somebody has come with changes to an entry, so that she can go on elsewhere. */
export interface Begun {
  /** What she has changed herself: the rest belongs to others, too. */
  touched?: string[]
  /** What stood there before, each value as its JSON, and what she knew then of changes by others. */
  former?: Record<string, string>
  editVersion?: Id
}

export const unwrite = (former: Record<string, string>): AnyValues =>
  Object.fromEntries(Object.entries(former).map(([name, text]) => [name, JSON.parse(text)]))

/** Drafts keep what was changed, but not what a long text was before. */
export const longestInDraft = 2000

/** Of texts longer than this only the change is kept. */
export function begunWith(
  { known, touched }: { known: { value?: Known<AnyValues> }; touched: () => string[] },
  longest = Infinity,
): Begun {
  if (!known.value) return {}
  const { values, editVersion } = known.value
  const own = touched()
  const texts = own.map(name => [name, JSON.stringify(values[name])] as const)
  return {
    touched: own,
    former: Object.fromEntries(texts.filter(([, text]) => text?.length <= longest)),
    editVersion,
  }
}
