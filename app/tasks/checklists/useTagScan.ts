import { beginTagReading, readsTags, tagsScanned, type ScannedTag } from '@/device/tags.ts'
import { vibrate } from '@/device/vibrate.ts'
import { lang } from '@/i18n/lang.ts'
import { scanCode, tellUnknownCode } from '@/ui/scan/scanCode.ts'
import type { Quest } from '@api/tasks/checklists.ts'
import { needsNfc, needsTag } from '@api/tasks/quests.ts'
import { onScopeDispose, ref } from 'vue'
import { checkpointFor, tagOfCode } from './checkpointScan.ts'
import type { ShownChecklist } from './useChecklist.ts'

/** What to do now, or why it can't be done. */
export async function startReading(): Promise<string> {
  if (!readsTags) return noNfcText()
  try {
    await beginTagReading()
    return lang.t('Please hold the phone to the tag.', 'checklist')
  } catch {
    return lang.t('Please switch NFC on, and let this app use it.', 'checklist')
  }
}

/** Nothing stands in for a tag that has to be there. */
export const noNfcText = () => lang.t('This device can’t read NFC tags. Please use a phone that can.', 'checklist')

/** Checkpoints that are reached by holding the phone to their tag, or by reading the code on it. */
export function useTagScan(checklist: ShownChecklist) {
  /** The last tag was that of another place. */
  const isWrong = ref(false)

  function reach(tag: ScannedTag) {
    const found = checkpointFor(tag, checklist.round)
    if (!found) return
    isWrong.value = found === 'wrong'
    if (found === 'wrong') return vibrate(100, 200, 100, 200, 100)
    vibrate(50)
    checklist.give(found, { state: 'done' })
  }

  onScopeDispose(
    tagsScanned(tag => {
      if (!checklist.round.quests.some(needsTag)) return false
      reach(tag)
    }),
  )

  async function scan(quest: Quest) {
    if (needsNfc(quest)) {
      checklist.complaints[quest.ID!] = [await startReading()]
      return
    }
    const code = await scanCode()
    const tag = tagOfCode(code)
    if (tag) reach(tag)
    else if (code) tellUnknownCode()
  }
  return { isWrong, scan }
}
