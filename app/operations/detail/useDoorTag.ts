import { onTagScanned, type ScannedTag } from '@/device/tags.ts'
import { vibrate } from '@/device/vibrate.ts'
import { lang } from '@/i18n/lang.ts'
import { startNfcReader } from '@/tasks/checklists/useTagScan.ts'
import { confirmModal } from '@/ui/dialogs/confirmModal.ts'
import { dismissAllDialogs } from '@/ui/dialogs/dialogs.ts'
import { getCurrentScope, onScopeDispose, watch } from 'vue'
import { lastDoorTag } from '../lastDoorTag.ts'
import { isTagOfRoom } from './roomTag.ts'
import type { ShownWork } from './useWork.ts'

/**
 * Starts the work when the user scans the tag at the room's door. Returns a function that asks for this scan, for
 * hotels that require it.
 */
export function useDoorTag({ answer, config, isFresh, isWhole, error, actions }: ShownWork, startWork: () => unknown) {
  const page = getCurrentScope()!
  /** Whether the dialog that asks for the scan is open. */
  let isAsking = false

  async function askForTag() {
    // An answer that is saved while the user leaves the page must not open this dialog.
    if (isAsking || !page.active) return
    isAsking = true
    const hint = await startNfcReader()
    await confirmModal.showMessage({
      headline: lang.t('NFC tag needed', 'tasks'),
      text: lang.t('To get started, you must first scan the NFC Tag associated with this room.', 'housekeeping'),
      description: [{ content: hint }],
      lasts: false,
    })
    isAsking = false
  }

  function handleTag(tag: ScannedTag) {
    if (!actions.value.startsByTag) return
    if (isAsking) dismissAllDialogs()
    const isWrongTag = actions.value.needsTag && !isTagOfRoom(tag, answer.value!.mobileTags)
    if (!isWrongTag) {
      startWork()
      return
    }
    void confirmModal.showMessage({
      headline: lang.t('Wrong NFC tag', 'tasks'),
      text: lang.t('The tag you have scanned is not registered for this room.', 'housekeeping'),
    })
  }

  /** The tag whose scan has opened this page, or that was scanned before the settings were loaded. */
  let earlyTag = lastDoorTag.take()
  onScopeDispose(
    onTagScanned(tag => {
      vibrate(100)
      if (config.value) handleTag(tag)
      else earlyTag = tag
    }),
  )
  /** Whether the status of the work is loaded. Offline, the stored status is enough. */
  const hasStatus = () => isFresh.value || (isWhole.value && error.value === 'offline')
  // Handle this tag as soon as the status of the work and the settings are loaded.
  watch(
    () => hasStatus() && Boolean(config.value),
    () => {
      if (earlyTag) handleTag(earlyTag)
    },
    { once: true },
  )

  return askForTag
}
