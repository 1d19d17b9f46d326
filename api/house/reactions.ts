import type { Id } from '../common.ts'

/** One kind of reaction that a quorl defines. */
export interface ReactionType {
  id: Id
  /** Ending of the icon's class. */
  type: string
  name: string
  iconUrl?: string
}
