/*
 * Builds the menu for what can be said of a checklist item besides its answer, from reporting a
 * problem to attaching a photo. Each entry ends in `checklist.give`, either directly or after a
 * dialog or a choice of files, and backing out of those gives nothing. The current answer is read
 * when an entry runs, not when the menu is built.
 */
import { plainText } from '@/core/text.ts'
import { files, type FileSource } from '@/device/files.ts'
import { openDialog } from '@/ui/dialogs/dialogs.ts'
import type { MoreItem } from '@/ui/MoreMenu.vue'
import { lang } from '@/i18n/lang.ts'
import type { Quest, QuestState } from '@api/checklists.ts'
import {
  mdiAlertCircleOutline,
  mdiCameraOutline,
  mdiCircleSlice4,
  mdiMinusCircleOutline,
  mdiNoteEditOutline,
  mdiPaperclip,
} from '@mdi/js'
import { keptFiles } from './answers/keptFiles.ts'
import { locationText } from './quests.ts'
import type { ShownChecklist } from './useChecklist.ts'
import { afterFile, settled } from './answers/validateResponse.ts'

/** What an item is called where its own markup doesn't fit. */
export const questText = (quest: Quest) =>
  plainText(quest.quest ?? '').trim() || quest.asset?.name || locationText(quest)

/** What can be said of an item besides its answer. */
export function questMenu(checklist: ShownChecklist, quest: Quest): MoreItem[] {
  // A function rather than a value, since the answer can change between building the menu and
  // tapping an entry.
  const state = () => settled(checklist.answerOf(quest).state)

  // `wanted` is settled before the dialog opens. Problem and skipped pass a fixed state, while a
  // note passes the state that the item has at the tap, so that adding words doesn't change it.
  async function explain(wanted: QuestState, headline: string, label: string, required = false) {
    const { comment } = checklist.answerOf(quest)
    const question = { headline, label, text: questText(quest), comment: comment ?? '', required }
    // A rejected dialog becomes undefined, so the answer stays untouched.
    const reason = await openDialog(() => import('./answers/ReasonModal.vue'), question).result.catch(() => undefined)
    if (reason) checklist.give(quest, { state: wanted, ...reason })
  }
  const attach = async (source: FileSource) => {
    const added = await keptFiles.choose(source)
    // Calls `state()` only after the files were chosen, so an answer given in the meantime counts.
    if (added.length) checklist.give(quest, { state: afterFile(quest, state()), files: added })
  }

  const problem = lang.t('Problem', 'checklist')
  const skipped = lang.t('Not needed / skipped', 'checklist')
  const note = lang.t('Add note', 'checklist')
  const reason = lang.t('Please enter a reason', 'checklist')
  const canBeUnderWay = quest.questType === 'quest' || quest.questType === 'measurement'
  return [
    { text: problem, icon: mdiAlertCircleOutline, run: () => explain('problem', problem, reason, true) },
    { text: skipped, icon: mdiMinusCircleOutline, run: () => explain('skipped', skipped, reason, true) },
    ...(canBeUnderWay
      ? [
          {
            text: lang.t('In process', 'checklist'),
            icon: mdiCircleSlice4,
            run: () => checklist.give(quest, { state: 'process' }),
          },
        ]
      : []),
    { text: note, icon: mdiNoteEditOutline, run: () => explain(state(), note, lang.t('Note', 'checklist')) },
    ...(files.hasCamera
      ? [{ text: lang.t('Take Picture', 'attachments'), icon: mdiCameraOutline, run: () => attach('camera') }]
      : []),
    { text: lang.t('Add attachment', 'checklist'), icon: mdiPaperclip, run: () => attach('files') },
  ]
}
