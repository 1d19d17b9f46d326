import { filePicker, type FileSource } from '@/device/filePicker.ts'
import { openDialog } from '@/ui/dialogs/dialogs.ts'
import type { MoreItem } from '@/ui/MoreMenu.vue'
import { lang } from '@/i18n/lang.ts'
import type { Quest, QuestState } from '@api/tasks/checklists.ts'
import { isCheckpoint, needsTag } from '@api/tasks/quests.ts'
import {
  mdiAlertCircleOutline,
  mdiCameraOutline,
  mdiCircleSlice4,
  mdiMinusCircleOutline,
  mdiNoteEditOutline,
  mdiPaperclip,
} from '@mdi/js'
import { answerFiles } from '../answers/answerFiles.ts'
import { isOpen } from '../answers/shownAnswers.ts'
import { stateIcons, stateText } from '../answers/stateTexts.ts'
import { stateAfterFile, messageOf, withoutPartial } from '../answers/validateResponse.ts'
import { questText } from '../quests.ts'
import type { ShownChecklist } from '../useChecklist.ts'
import type { Reason } from './ReasonModal.vue'

interface Question {
  headline: string
  label: string
  required?: boolean
}

/**
 * Asks for a reason or a note, and saves it with the answer. Without `state`, the answer keeps the state that it has at
 * that moment.
 */
function explain(checklist: ShownChecklist, quest: Quest, question: Question, state?: QuestState, response?: string) {
  const previousNote = checklist.answerOf(quest).comment ?? ''
  function give({ comment, files }: Reason) {
    const isGiven = checklist.give(quest, {
      state: state ?? withoutPartial(checklist.answerOf(quest).state),
      files,
      ...(comment !== previousNote && { comment, previousNote }),
      ...(response && { response }),
    })
    return isGiven ? undefined : checklist.complaints[quest.ID!]?.map(messageOf).join(' ')
  }
  const about = `${checklist.place}_${quest.ID}_${state ?? 'note'}`
  const text = questText(quest)
  openDialog(() => import('./ReasonModal.vue'), { ...question, about, text, comment: previousNote, give })
}

/**
 * Returns the menu item that reports a problem as the answer. `outOfRange` is a typed number that isn't allowed: it is
 * saved with the problem.
 */
export function problemItem(checklist: ShownChecklist, quest: Quest, outOfRange?: string): MoreItem {
  const text = lang.t('Problem', 'checklist')
  const question = { headline: text, label: lang.t('Please enter a reason', 'checklist'), required: true }
  return { text, icon: mdiAlertCircleOutline, run: () => explain(checklist, quest, question, 'problem', outOfRange) }
}

/** Returns the menu of an item in a checklist, with everything that the user can add besides the answer. */
export function questMenu(checklist: ShownChecklist, quest: Quest, outOfRange?: string): MoreItem[] {
  const state = () => withoutPartial(checklist.answerOf(quest).state)
  const attach = async (source: FileSource) => {
    const added = await answerFiles.choose(source)
    if (!added.length || checklist.give(quest, { state: stateAfterFile(quest, state()), files: added })) return
    // The item can't be answered yet. Keep the photo without an answer.
    checklist.give(quest, { state: state(), files: added })
  }

  const skipped = lang.t('Not needed / skipped', 'checklist')
  const note = lang.t('Add note', 'checklist')
  const reason = lang.t('Please enter a reason', 'checklist')
  // Only these answers need a menu item to clear them: all others are cleared by a tap or an empty field. A scanned
  // checkpoint can't be cleared.
  const isTapped = quest.questType === 'status' || (isCheckpoint(quest) && !needsTag(quest))
  const staysAnswered = isTapped && !isOpen(checklist.answerOf(quest))
  const canBeUnderWay = quest.questType === 'quest' || quest.questType === 'measurement'
  return [
    problemItem(checklist, quest, outOfRange),
    {
      text: skipped,
      icon: mdiMinusCircleOutline,
      run: () => explain(checklist, quest, { headline: skipped, label: reason, required: true }, 'skipped'),
    },
    ...(staysAnswered
      ? [{ text: stateText('unset'), icon: stateIcons.unset, run: () => checklist.give(quest, { state: 'unset' }) }]
      : []),
    ...(canBeUnderWay
      ? [
          {
            text: lang.t('In process', 'checklist'),
            icon: mdiCircleSlice4,
            run: () => checklist.give(quest, { state: 'process' }),
          },
        ]
      : []),
    {
      text: note,
      icon: mdiNoteEditOutline,
      run: () => explain(checklist, quest, { headline: note, label: lang.t('Note', 'checklist') }),
    },
    ...(filePicker.hasCamera
      ? [{ text: lang.t('Take Picture', 'attachments'), icon: mdiCameraOutline, run: () => attach('camera') }]
      : []),
    { text: lang.t('Add attachment', 'checklist'), icon: mdiPaperclip, run: () => attach('files') },
  ]
}
