import { includesId } from '@/core/text.ts'
import type { Id } from '@api/common.ts'
import type { QuorlGlobalsRecord } from '@api/org/directory.ts'

type LockSettings = Pick<QuorlGlobalsRecord, 'mobilePinExpiration' | 'mobilePinGroupSetting' | 'mobilePinGroupList'>

const msPerMinute = 60_000

/**
 * Returns how long the app may be idle before it locks, in milliseconds, or undefined if it never locks for these
 * groups.
 */
export function lockDelayMs(settings: LockSettings | undefined, groupIDs: Id[]): number | undefined {
  const { mobilePinExpiration: minutes, mobilePinGroupSetting, mobilePinGroupList = [] } = settings ?? {}
  // The text "0" doesn't mean "off": the app then locks every time.
  if (!minutes || minutes === 'false') return undefined
  const isListed = mobilePinGroupList.some(listedID => includesId(groupIDs, listedID))
  if (mobilePinGroupSetting === 'onlyGroups' && !isListed) return undefined
  if (mobilePinGroupSetting === 'notGroups' && isListed) return undefined
  return Number(minutes) * msPerMinute
}
