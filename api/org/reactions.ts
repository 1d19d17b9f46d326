import type { Id } from '../common.ts'

/** A type of reaction that a hotel defines. */
export interface ReactionType {
  id: Id
  /** Suffix of the icon's CSS class. */
  type: string
  name: string
  iconUrl?: string
}
