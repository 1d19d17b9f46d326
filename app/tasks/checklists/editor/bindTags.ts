import type { ScannedTag } from '@/device/tags.ts'
import { lang } from '@/i18n/lang.ts'
import type { Quest } from '@api/tasks/checklists.ts'
import { metaOf, needsNfc, needsTag } from '@api/tasks/quests.ts'
import { hasTag } from '../quests.ts'

/** The first checkpoint of which it isn't known yet what hangs there. */
export const nextToBind = (quests: Quest[]) => quests.find(quest => needsTag(quest) && !hasTag(quest))

const holdsOther = (one = '', other = '') => Boolean(one && other && (one.includes(other) || other.includes(one)))

/** Whoever scans twice at the same place would bind two checkpoints to it. */
function hangsBeside(quests: Quest[], checkpoint: Quest, tag: ScannedTag): boolean {
  const at = quests.indexOf(checkpoint)
  return [quests[at - 1], quests[at + 1]].some(quest => {
    if (!quest) return false
    const { nfcID, smartTagID } = metaOf(quest)
    return Boolean(nfcID && nfcID === tag.nfcID) || holdsOther(smartTagID, tag.smartTagID)
  })
}

/** Why a tag can't be bound to a checkpoint; nothing when it can. */
export function problemWith(quests: Quest[], checkpoint: Quest | undefined, tag: ScannedTag): string | undefined {
  if (!checkpoint) return lang.t('Uh oh! There is no empty checkpoint to scan.', 'checklist')
  if (!tag.nfcID && (needsNfc(checkpoint) || !tag.smartTagID)) {
    return lang.t('Error scanning the code! Invalid or no nfcID.', 'checklist')
  }
  if (!hangsBeside(quests, checkpoint, tag)) return undefined
  return lang.t('Uh oh! You already used this code for an neighbouring checkpoint. Please use another!', 'checklist')
}

/** The checkpoint with another tag; without one it is open again. */
export const withTag = (quest: Quest, { nfcID, smartTagID }: ScannedTag = {}): Quest => ({
  ...quest,
  meta: { ...metaOf(quest), nfcID, smartTagID },
})
