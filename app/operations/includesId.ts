import { sameId } from '@/core/text.ts'
import type { Id } from '@api/common.ts'

/** Like `includes()`, but IDs can be numbers or strings. */
export const includesId = (IDs: Id[], ID: Id | null | undefined): boolean =>
  IDs.some(candidate => sameId(candidate, ID))
