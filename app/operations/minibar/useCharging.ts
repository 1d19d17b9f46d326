import { answerOf } from '@/core/requests/refusal.ts'
import { randomText } from '@/core/random.ts'
import type { DebitRequest, RoomMinibar } from '@api/minibar.ts'
import { reactive } from 'vue'
import { minibarApi } from './minibarApi.ts'
import { chargesOf, keyOf, type Taken } from './takenArticles.ts'

export const requestKey = () => randomText(24, 'abcdefghijklmnopqrstuvwxyz0123456789')

/** Nobody knows whether it was booked: no answer came, or one that isn't the server's own. */
const isOpen = (failure: unknown) => answerOf(failure).success === undefined

/**
 * Counts what was taken, and charges it once: a request whose answer was lost goes out again as it was, and what was
 * counted since comes after it.
 */
export function useCharging() {
  const taken = reactive<Taken>({})
  const unanswered = new Map<string, DebitRequest>()

  async function charge(bar: RoomMinibar) {
    const key = String(bar.ID)
    const { ID: minibarID, unitID } = bar
    const request = unanswered.get(key) ?? {
      minibarID,
      unitID,
      charges: chargesOf(bar, taken),
      requestKey: requestKey(),
    }
    if (!request.charges.length) return
    unanswered.set(key, request)
    try {
      await minibarApi.debitMinibarStock(request)
    } catch (failure) {
      if (!isOpen(failure)) unanswered.delete(key)
      throw failure
    }
    unanswered.delete(key)
    for (const { articleID, count } of request.charges) taken[keyOf(bar, { ID: articleID })]! -= count
  }

  return {
    taken,
    count: (bar: RoomMinibar, article: { ID: RoomMinibar['ID'] }, by: number) => {
      const key = keyOf(bar, article)
      taken[key] = Math.max(0, (taken[key] ?? 0) + by)
    },
    async chargeAll(bars: RoomMinibar[]) {
      for (const bar of bars) {
        await charge(bar)
        // What was counted while an older request was still open.
        await charge(bar)
      }
    },
  }
}
