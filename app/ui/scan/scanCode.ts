import { hasCamera, readCode } from '@/device/scanner.ts'
import { lang } from '@/i18n/lang.ts'
import { confirmModal } from '../confirmModal.ts'
import { openDialog } from '../dialogs.ts'

let scanning: Promise<string> | undefined

const tell = (text: string) => void confirmModal.tell({ headline: lang.t('Scan code', 'mobileApp'), text })

/** For a code that means nothing where it was scanned. */
export const tellUnknownCode = () => tell(lang.t('Tag not supported!', 'checklist'))

function tellCamera(failure: unknown): string {
  const text = /illegal access/i.test(String(failure))
    ? lang.t('Access to camera is required but not allowed due to system settings.', 'mobileApp')
    : `${lang.t('Unknown error', 'mobileApp')}: ${String(failure)}`
  tell(text)
  return ''
}

async function read(): Promise<string> {
  if (readCode) return readCode().catch(tellCamera)
  try {
    const seen = (await hasCamera()) && (await openDialog(() => import('./CameraModal.vue'), {}).result)
    return seen || (await openDialog(() => import('./TypeCodeModal.vue'), {}).result).trim()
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
