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
import type { AnswerInput } from '../answers/respond.ts'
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
  function give({ comment, files }: Reason): string | undefined {
    const input: AnswerInput = { state: state ?? withoutPartial(checklist.answerOf(quest).state), files }
    if (comment !== previousNote) {
      input.comment = comment
      input.previousNote = previousNote
    }
    if (response) input.response = response
    const isGiven = checklist.give(quest, input)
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
  const items = [problemItem(checklist, quest, outOfRange), skipItem(checklist, quest)]

  // Only these answers need a menu item to clear them: all others are cleared by a tap or an empty field. A scanned
  // checkpoint can't be cleared.
  const isClearedByMenu = quest.questType === 'status' || (isCheckpoint(quest) && !needsTag(quest))
  if (isClearedByMenu && !isOpen(checklist.answerOf(quest))) {
    items.push({
      text: stateText('unset'),
      icon: stateIcons.unset,
      run: () => checklist.give(quest, { state: 'unset' }),
    })
  }
  const canBeInProcess = quest.questType === 'quest' || quest.questType === 'measurement'
  if (canBeInProcess) {
    items.push({
      text: lang.t('In process', 'checklist'),
      icon: mdiCircleSlice4,
      run: () => checklist.give(quest, { state: 'process' }),
    })
  }

  items.push(noteItem(checklist, quest))
  if (filePicker.hasCamera) {
    items.push({
      text: lang.t('Take Picture', 'attachments'),
      icon: mdiCameraOutline,
      run: () => attachFiles(checklist, quest, 'camera'),
    })
  }
  items.push({
    text: lang.t('Add attachment', 'checklist'),
    icon: mdiPaperclip,
    run: () => attachFiles(checklist, quest, 'files'),
  })
  return items
}

function skipItem(checklist: ShownChecklist, quest: Quest): MoreItem {
  const text = lang.t('Not needed / skipped', 'checklist')
  const question = { headline: text, label: lang.t('Please enter a reason', 'checklist'), required: true }
  return { text, icon: mdiMinusCircleOutline, run: () => explain(checklist, quest, question, 'skipped') }
}

function noteItem(checklist: ShownChecklist, quest: Quest): MoreItem {
  const text = lang.t('Add note', 'checklist')
  const question = { headline: text, label: lang.t('Note', 'checklist') }
  return { text, icon: mdiNoteEditOutline, run: () => explain(checklist, quest, question) }
}

/** Lets the user take photos or select files, and adds them to the answer. */
async function attachFiles(checklist: ShownChecklist, quest: Quest, source: FileSource) {
  const files = await answerFiles.choose(source)
  if (!files.length) return
  const currentState = () => withoutPartial(checklist.answerOf(quest).state)
  const isGiven = checklist.give(quest, { state: stateAfterFile(quest, currentState()), files })
  // The item can't be answered yet. Keep the photo without an answer.
  if (!isGiven) checklist.give(quest, { state: currentState(), files })
}
