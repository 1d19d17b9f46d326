import { smartTagCode } from '@/core/house/smartTags.ts'
import { ajax } from '@/core/requests/ajax.ts'
import { errorHandler } from '@/ui/dialogs/errorHandler.ts'
import { scanCode, tellUnknownCode } from '@/ui/scan/scanCode.ts'
import type { Id } from '@api/common.ts'
import { typedCode, type SmartTag } from '@api/operations/tags.ts'

/** The room location that a code names by itself. Printers of labels write its quotes with a backslash. */
function namedIn(code: string): Id | undefined {
  try {
    return (JSON.parse(code.replace(/\\"/g, '"')) as { locationID?: Id } | null)?.locationID || undefined
  } catch {
    return undefined
  }
}

/** The one where the tag with this code hangs. */
async function placeOfTag(text: string): Promise<Id | undefined> {
  const code = smartTagCode(text) ?? typedCode(text)
  if (!code) return undefined
  return (await ajax('mobileTags/get').post<SmartTag>({ type: 'brisq', code })).locationID
}

/** The room location whose code somebody holds before the camera. Where there is none, she is told why. */
export async function scanPlace(): Promise<Id | undefined> {
  const code = await scanCode()
  if (!code) return undefined
  try {
    const place = namedIn(code) ?? (await placeOfTag(code))
    if (!place) tellUnknownCode()
    return place
  } catch (failure) {
    void errorHandler.errorMessage(failure)
    return undefined
  }
}
