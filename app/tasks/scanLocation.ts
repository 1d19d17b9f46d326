import { smartTagCode } from '@/core/org/smartTags.ts'
import { roomLocations } from '@/core/org/trees.ts'
import { ajax } from '@/core/requests/ajax.ts'
import { errorHandler } from '@/ui/dialogs/errorHandler.ts'
import { scanCode, showUnknownCode } from '@/ui/scan/scanCode.ts'
import type { Id } from '@api/common.ts'
import { readTagCode, type SmartTag } from '@api/operations/tags.ts'

/** Returns the location that a code contains as JSON. Label printers put backslashes before its quotes. */
function locationInCode(code: string): Id | undefined {
  try {
    const content = JSON.parse(code.replace(/\\"/g, '"')) as { locationID?: Id } | null
    return content?.locationID || undefined
  } catch {
    return undefined
  }
}

/** Returns the location to which the tag with this code is assigned. */
async function locationOfTag(text: string): Promise<Id | undefined> {
  const code = smartTagCode(text) ?? readTagCode(text)
  if (!code) return undefined
  const tag = await ajax('mobileTags/get').post<SmartTag>({ type: 'brisq', code })
  return tag.locationID
}

/**
 * Lets the user scan a code, and returns the location it stands for. Shows an error if the code is unknown, or if the
 * location was deleted or belongs to a hotel that the user can't see.
 */
export async function scanLocation(): Promise<Id | undefined> {
  const code = await scanCode()
  if (!code) return undefined
  try {
    const locationID = locationInCode(code) ?? (await locationOfTag(code))
    if (locationID) await roomLocations.readyWith(locationID)
    if (locationID && roomLocations.find(locationID)) return locationID
    showUnknownCode()
  } catch (failure) {
    void errorHandler.errorMessage(failure)
  }
  return undefined
}
