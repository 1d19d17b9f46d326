import { ajax } from '@/core/requests/ajax.ts'
import { lang } from '@/i18n/lang.ts'
import type { ReactionType } from '@api/org/reactions.ts'
import type { ReactAnswer, ReactedUsersAnswer, ReactionPool, ReactionSubject } from '@api/entries/comments.ts'
import type { Id } from '@api/common.ts'

/** Requests for the reactions to one entry or comment. `apiBase` is their path, such as "moments/reactions". */
function getApi(apiBase: string, subject: ReactionSubject) {
  async function change(action: string, fields: object = {}): Promise<ReactionPool> {
    const request = ajax(`${apiBase}/${action}`, { quiet: true })
    const { data } = await request.change<ReactAnswer>({ ...subject, ...fields })
    const { reactionTypeID = null, reactionPoolSummary } = data
    return { reactionTypeID, reactionPoolSummary }
  }
  return {
    /** Replaces the user's previous reaction. */
    react: (reactionTypeID: Id) => change('react', { reactionTypeID: String(reactionTypeID) }),
    unreact: () => change('unreact'),
    getSubjectReactions: () =>
      ajax(`${apiBase}/users/${subject.subjectID}`, { params: { ...subject } }).get<ReactedUsersAnswer>(),
  }
}

export type ReactionsApi = ReturnType<typeof getApi>
export const reactions = { getApi }

export const noReactions: ReactionPool = { reactionPoolSummary: {}, reactionTypeID: null }

const countOf = (pool: ReactionPool, type: ReactionType) => pool.reactionPoolSummary[type.id] ?? 0

/** Returns the types of reactions that were used, the most frequent first. */
export const usedTypes = (types: ReactionType[], pool: ReactionPool) =>
  types
    .map(type => ({ type, count: countOf(pool, type) }))
    .filter(({ count }) => count > 0)
    .sort((a, b) => b.count - a.count)

/** Summarises the reactions, such as "You and 3 others", or only as a number. Empty without reactions. */
export function summaryText({ reactionPoolSummary, reactionTypeID }: ReactionPool, asText = true): string {
  const totalCount = Object.values(reactionPoolSummary).reduce((sum, count) => sum + count, 0)
  if (!totalCount) return ''
  const hasReacted = reactionTypeID !== null
  if (!asText || !hasReacted) return String(totalCount)
  const otherCount = totalCount - 1
  if (!otherCount) return lang.t('You', 'reactions')
  return lang.tn('You and %count% other', 'You and %count% others', otherCount, 'reactions', { '%count%': otherCount })
}

/** Returns the reactions after the user has changed or removed their own, for the optimistic update. */
export function withChoice(pool: ReactionPool, newType: Id | null): ReactionPool {
  const { reactionTypeID: previousType } = pool
  const counts = { ...pool.reactionPoolSummary }
  if (previousType !== null) counts[previousType] = (counts[previousType] ?? 1) - 1
  if (newType !== null) counts[newType] = (counts[newType] ?? 0) + 1
  return { reactionPoolSummary: counts, reactionTypeID: newType }
}
