import { sameId } from '@/core/text.ts'
import type { Id } from '@api/common.ts'
import type { QuorlGlobalsRecord } from '@api/house/directory.ts'

type LockSettings = Pick<QuorlGlobalsRecord, 'mobilePinExpiration' | 'mobilePinGroupSetting' | 'mobilePinGroupList'>

const minute = 60_000

/** So long the app may lie untouched before it locks, in milliseconds; nothing when it never does for this person. */
export function locksAfter(settings: LockSettings | undefined, groupIDs: Id[]): number | undefined {
  const { mobilePinExpiration: minutes, mobilePinGroupSetting, mobilePinGroupList = [] } = settings ?? {}
  // The text "0" is no "off": it locks each time.
  if (!minutes || minutes === 'false') return undefined
  const isListed = mobilePinGroupList.some(id => groupIDs.some(own => sameId(own, id)))
  if (mobilePinGroupSetting === 'onlyGroups' && !isListed) return undefined
  if (mobilePinGroupSetting === 'notGroups' && isListed) return undefined
  return Number(minutes) * minute
}
