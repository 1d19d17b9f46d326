import { beginTagReading, canReadTags, onTagScanned, type ScannedTag } from '@/device/tags.ts'
import { vibrate } from '@/device/vibrate.ts'
import { lang } from '@/i18n/lang.ts'
import { scanCode, showUnknownCode } from '@/ui/scan/scanCode.ts'
import type { Quest } from '@api/tasks/checklists.ts'
import { needsNfc, needsTag } from '@api/tasks/quests.ts'
import { onScopeDispose, ref } from 'vue'
import { orderMessage } from './answers/questOrder.ts'
import { checkpointFor, parseTagCode } from './checkpointScan.ts'
import type { ShownChecklist } from './useChecklist.ts'

/** Starts the NFC reader. Returns a text that tells the user what to do next, or why the reader can't be started. */
export async function startNfcReader(): Promise<string> {
  if (!canReadTags) return noNfcText()
  try {
    await beginTagReading()
    return lang.t('Please hold your phone near the tag.', 'checklist')
  } catch {
    return lang.t('Please turn on NFC and allow this app to use it.', 'checklist')
  }
}

/** Error text for devices without NFC. If a checkpoint requires an NFC tag, there is no other way to reach it. */
export const noNfcText = () => lang.t('This device can’t read NFC tags. Please use a phone that can.', 'checklist')

const vibrateForError = () => vibrate(100, 200, 100, 200, 100)

/**
 * Marks checkpoints as reached when their NFC tag or QR code is scanned. `scrollToNext` is called if another item has to
 * be answered first.
 */
export function useTagScan(checklist: ShownChecklist, scrollToNext: () => unknown) {
  /** Whether the last scanned tag belongs to another place. */
  const isWrong = ref(false)

  /** Explains at the next open item why the scan had no effect. */
  function explainOrder() {
    const { next, complaints, list } = checklist
    if (!next) return
    vibrateForError()
    complaints[next.ID!] = [orderMessage(list, next)]
    scrollToNext()
  }

  function reachCheckpoint(tag: ScannedTag) {
    const checkpoint = checkpointFor(tag, checklist.list)
    isWrong.value = checkpoint === 'wrong'
    if (!checkpoint) return
    if (checkpoint === 'wrong') return vibrateForError()
    if (checkpoint === 'early') return explainOrder()
    vibrate(50)
    checklist.give(checkpoint, { state: 'done' })
  }

  onScopeDispose(
    onTagScanned(tag => {
      if (!checklist.list.quests.some(needsTag)) return false
      reachCheckpoint(tag)
    }),
  )

  async function scan(quest: Quest) {
    if (needsNfc(quest)) {
      checklist.complaints[quest.ID!] = [await startNfcReader()]
      return
    }
    const code = await scanCode()
    const tag = parseTagCode(code)
    if (tag) reachCheckpoint(tag)
    else if (code) showUnknownCode()
  }
  return { isWrong, scan }
}
