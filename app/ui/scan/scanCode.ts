import { hasCamera, readCode } from '@/device/scanner.ts'
import { beginTagReading, tagsScanned } from '@/device/tags.ts'
import { lang } from '@/i18n/lang.ts'
import { confirmModal } from '../dialogs/confirmModal.ts'
import { openDialog, type DialogHandle } from '../dialogs/dialogs.ts'

let scanning: Promise<string> | undefined

const tell = (text: string) => void confirmModal.tell({ headline: lang.t('Scan code', 'mobileApp'), text })

/** For a code that means nothing where it was scanned. */
export const tellUnknownCode = () => tell(lang.t('Tag not supported!', 'checklist'))

function tellCamera(failure: unknown): string {
  const text = /illegal access/i.test(String(failure))
    ? lang.t('Access to camera is required but not allowed due to system settings.', 'mobileApp')
    : lang.labelled(lang.t('Unknown error', 'mobileApp'), String(failure))
  tell(text)
  return ''
}

/** Who holds the phone to a tag needs no code: whoever waits for the tag takes it. */
function answerOf<Code>({ result, dismiss }: DialogHandle<Code>): Promise<Code> {
  const forget = tagsScanned(() => {
    dismiss()
    return false
  })
  return result.finally(forget)
}

async function read(): Promise<string> {
  if (readCode) return readCode().catch(tellCamera)
  // Browsers let the app read tags only once it has asked, and here nobody wonders why it does.
  void beginTagReading().catch(() => undefined)
  try {
    const seen = (await hasCamera()) && (await answerOf(openDialog(() => import('./CameraModal.vue'), {})))
    return seen || (await answerOf(openDialog(() => import('./TypeCodeModal.vue'), {}))).trim()
  } catch {
    return ''
  }
}

/** What a code says that somebody holds before the camera, or types where there is none. Empty when she cancels. */
export function scanCode(): Promise<string> {
  // A second tap was meant for the first.
  scanning ??= read().finally(() => (scanning = undefined))
  return scanning
}
