import { hasCamera, scanWithNativeApp } from '@/device/scanner.ts'
import { beginTagReading, onTagScanned } from '@/device/tags.ts'
import { lang } from '@/i18n/lang.ts'
import { confirmModal } from '../dialogs/confirmModal.ts'
import { openDialog, type DialogHandle } from '../dialogs/dialogs.ts'

let scanning: Promise<string> | undefined

const showMessage = (text: string) =>
  void confirmModal.showMessage({ headline: lang.t('Scan code', 'mobileApp'), text })

/** Shows the error for a code that can't be used where it was scanned. */
export const showUnknownCode = () => showMessage(lang.t('Tag not supported!', 'checklist'))

function showCameraError(failure: unknown): string {
  const text = /illegal access/i.test(String(failure))
    ? lang.t('Access to camera is required but not allowed due to system settings.', 'mobileApp')
    : lang.labelled(lang.t('Unknown error', 'mobileApp'), String(failure))
  showMessage(text)
  return ''
}

/**
 * Returns the result of the dialog. Closes it if the user holds the phone to an NFC tag instead, which another listener
 * handles.
 */
function resultUnlessTag<Code>({ result, dismiss }: DialogHandle<Code>): Promise<Code> {
  const stopListening = onTagScanned(() => {
    dismiss()
    // Let the other listener handle the tag.
    return false
  })
  return result.finally(stopListening)
}

async function scanOrTypeCode(): Promise<string> {
  if (scanWithNativeApp) return scanWithNativeApp().catch(showCameraError)
  // Start reading NFC tags now. The browser asks for permission first, and while scanning a code the user understands
  // why.
  void beginTagReading().catch(() => undefined)
  try {
    if (await hasCamera()) {
      const scannedCode = await resultUnlessTag(openDialog(() => import('./CameraModal.vue'), {}))
      // False if the user prefers to type the code.
      if (scannedCode) return scannedCode
    }
    const typedCode = await resultUnlessTag(openDialog(() => import('./TypeCodeModal.vue'), {}))
    return typedCode.trim()
  } catch {
    return ''
  }
}

/** Returns the code that the user scans with the camera, or types if there is none. Empty if the user cancels. */
export function scanCode(): Promise<string> {
  // The second tap of a double tap must not start another scan.
  scanning ??= scanOrTypeCode().finally(() => (scanning = undefined))
  return scanning
}
