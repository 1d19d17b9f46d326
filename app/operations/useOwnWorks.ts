import { ajax } from '@/core/ajax.ts'
import { getDateText } from '@/core/dateTexts.ts'
import { onDay } from '@/core/dates.ts'
import { events } from '@/core/events.ts'
import { useReading } from '@/core/useReading.ts'
import { user } from '@/core/user.ts'
import { isOnline } from '@/core/network.ts'
import { whenNoticed } from '@/core/whenNoticed.ts'
import { inBackground } from '@/device/lifecycle.ts'
import type { UpdatePromise } from '@/core/DeferredWithUpdate.ts'
import type { Id } from '@api/common.ts'
import type { WorkListAnswer } from '@api/works/records.ts'
import type { WorkStatus } from '@api/works/steps.ts'
import { onScopeDispose } from 'vue'
import type { WorksPlace } from './useWorksPlace.ts'

export type WorkOrder = 'priority' | 'roomName' | 'eta' | 'etd'

export interface StateFilter {
  workStatus: WorkStatus
  routineID: Id
}

interface Asked {
  order: WorkOrder
  state?: StateFilter
  /** The works of all quorls, not only of the chosen one. */
  inAll: boolean
}

/** Keeps what several people change at once fresh while somebody looks at it. */
export function staysFresh(reload: () => unknown) {
  events.on('resumeApp', () => void reload())
  whenNoticed(({ itemType }) => itemType === 'qvWorkGroup', reload)
  const timer = setInterval(() => !inBackground.value && isOnline.value && reload(), 60_000)
  onScopeDispose(() => clearInterval(timer))
}

/** What this person has to do on the chosen day, and what nobody has yet. */
export function useOwnWorks({ flavour, day, quorlID, quorls }: WorksPlace, asked: () => Asked) {
  function ask(): UpdatePromise<WorkListAnswer> {
    if (flavour === 'ppm') {
      const time = Math.round(onDay(day.value).getTime() / 1000)
      return ajax(`ppm/workGroups/mine?day=${time}`).getc<WorkListAnswer>()
    }
    const { order, state, inAll } = asked()
    return ajax('housekeeping/allocatedWork/getByUser').postc<WorkListAnswer>({
      userID: user.get()?.ID,
      day: getDateText(onDay(day.value), '', true),
      filterStatus: state?.workStatus ?? 'open',
      quorlID: quorlID.value,
      orderBy: order,
      basicSettingsType: flavour,
      ...(state && { routineID: state.routineID }),
      ...(inAll && { otherQuorls: quorls.value.map(({ ID }) => ID) }),
    })
  }
  const reading = useReading(ask, () => JSON.stringify([day.value, quorlID.value, asked()]))
  staysFresh(reading.reload)
  return reading
}
