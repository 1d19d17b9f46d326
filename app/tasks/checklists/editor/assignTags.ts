import type { ScannedTag } from '@/device/tags.ts'
import { lang } from '@/i18n/lang.ts'
import type { Quest } from '@api/tasks/checklists.ts'
import { metaOf, needsNfc, needsTag } from '@api/tasks/quests.ts'
import { hasTag } from '../quests.ts'

/** Returns the first checkpoint that still needs a tag. */
export const nextWithoutTag = (quests: Quest[]) => quests.find(quest => needsTag(quest) && !hasTag(quest))

/** Whether two codes are the same. One of them may be a URL that contains the other. */
const isSameCode = (a = '', b = '') => Boolean(a && b && (a.includes(b) || b.includes(a)))

/** Whether the previous or next item has this tag already: the user has probably scanned it twice. */
function isTagOfNeighbour(quests: Quest[], checkpoint: Quest, tag: ScannedTag): boolean {
  const index = quests.indexOf(checkpoint)
  const neighbours = [quests[index - 1], quests[index + 1]].filter(quest => quest !== undefined)
  return neighbours.some(quest => {
    const { nfcID, smartTagID } = metaOf(quest)
    const isSameNfcTag = Boolean(nfcID) && nfcID === tag.nfcID
    return isSameNfcTag || isSameCode(smartTagID, tag.smartTagID)
  })
}

/** Returns why a tag can't be assigned to a checkpoint, or undefined if it can. */
export function tagError(quests: Quest[], checkpoint: Quest | undefined, tag: ScannedTag): string | undefined {
  if (!checkpoint) return lang.t('Uh oh! There is no empty checkpoint to scan.', 'checklist')
  const hasUsableCode = tag.nfcID || (tag.smartTagID && !needsNfc(checkpoint))
  if (!hasUsableCode) return lang.t('Error scanning the code! Invalid or no nfcID.', 'checklist')
  if (!isTagOfNeighbour(quests, checkpoint, tag)) return undefined
  return lang.t('Uh oh! You already used this code for an neighbouring checkpoint. Please use another!', 'checklist')
}

/** Returns the checkpoint with another tag, or without any. */
export const withTag = (quest: Quest, { nfcID, smartTagID }: ScannedTag = {}): Quest => ({
  ...quest,
  meta: { ...metaOf(quest), nfcID, smartTagID },
})
