import { lang } from '@/i18n/lang.ts'
import type { WorkGroup } from '@api/operations/works/records.ts'
import type { Flavour, WorkUnit } from '@api/operations/works/rooms.ts'
import { mdiAccountMultiple, mdiBed, mdiLabelOutline, mdiLogin, mdiLogout, mdiMinusCircleOutline } from '@mdi/js'
import type { OperationsConfig } from '../../qvFinishSetup.ts'

type Flag = 'miniWork' | 'stay' | 'hasDeparture' | 'hasArrival' | 'is_shared' | 'dnd'

/** A room and what its icons depend on. For rooms without work, only `workUnit` is set. */
export type FlaggedWork = { workUnit?: WorkUnit } & Partial<Pick<WorkGroup, 'flags' | 'conditions'>>

const icons: Record<Flag, string> = {
  miniWork: mdiLabelOutline,
  stay: mdiBed,
  hasDeparture: mdiLogout,
  hasArrival: mdiLogin,
  is_shared: mdiAccountMultiple,
  dnd: mdiMinusCircleOutline,
}

/** Returns the flags that a room shows as icons, such as a departure. */
export function flagsOf({ flags, conditions = [], workUnit }: FlaggedWork, flavour: Flavour): Flag[] {
  // Undefined for rooms without work.
  const hasNoFlags = flags?.length === 0
  const isStay = conditions.includes('stay')
  const isGuestRoom = flavour === 'housekeeping' && (!workUnit || workUnit.roomType === 'room')
  const roomStatuses = (workUnit?.roomStatus ?? '').split(',')
  const isShown: Record<Flag, boolean | undefined> = {
    miniWork: flags?.includes('miniWork') || flags?.includes('isRefresh'),
    stay: isStay,
    // Work after a departure on an earlier day has no flags.
    hasDeparture: flags?.includes('hasDeparture') || (hasNoFlags && !isStay && isGuestRoom),
    hasArrival: flags?.includes('hasArrival'),
    is_shared: roomStatuses.includes('is_shared'),
    dnd: roomStatuses.includes('dnd'),
  }
  return (Object.keys(isShown) as Flag[]).filter(flag => isShown[flag])
}

export const flagIcon = (flag: Flag) => icons[flag]

export function flagText(flag: Flag, config: OperationsConfig): string {
  const texts: Record<Flag, () => string> = {
    miniWork: () => lang.t('Additional task', 'housekeeping'),
    stay: () => config.translateSettingConditionToText('stay'),
    hasDeparture: () => config.translateSettingConditionToText('checkout'),
    hasArrival: () => config.translateSettingConditionToText('checkin'),
    is_shared: () => lang.t('Shared', 'housekeeping'),
    dnd: () => config.translateWorkStatusToText({ workStatus: 'delay' }),
  }
  return texts[flag]()
}
