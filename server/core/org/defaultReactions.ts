import type { ReactionType } from '../../../api/org/reactions.ts'

/** Default reactions of a new hotel, as a part of its options. */
export const defaultReactions: { momentsData: { reactionTypes: Record<string, ReactionType> } } = {
  momentsData: {
    reactionTypes: {
      1: { id: 1, type: 'like', name: 'Like' },
      2: { id: 2, type: 'love', name: 'Love' },
      3: { id: 3, type: 'laugh', name: 'Laugh' },
      4: { id: 4, type: 'wow', name: 'Wow' },
      5: { id: 5, type: 'thanks', name: 'Thanks' },
    },
  },
}
