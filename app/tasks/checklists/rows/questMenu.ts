import { files, type FileSource } from '@/device/files.ts'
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
import { keptFiles } from '../answers/keptFiles.ts'
import { isOpen } from '../answers/shownAnswers.ts'
import { stateIcons, stateText } from '../answers/stateTexts.ts'
import { afterFile, messageOf, settled } from '../answers/validateResponse.ts'
import { questText } from '../quests.ts'
import type { ShownChecklist } from '../useChecklist.ts'
import type { Reason } from './ReasonModal.vue'

interface Question {
  headline: string
  label: string
  required?: boolean
}

/** Without a `state`, the answer stays as it is by then. */
function explain(checklist: ShownChecklist, quest: Quest, asked: Question, state?: QuestState, response?: string) {
  const formerNote = checklist.answerOf(quest).comment ?? ''
  function give({ comment, files }: Reason) {
    const isGiven = checklist.give(quest, {
      state: state ?? settled(checklist.answerOf(quest).state),
      files,
      ...(comment !== formerNote && { comment, formerNote }),
      ...(response && { response }),
    })
    return isGiven ? undefined : checklist.complaints[quest.ID!]?.map(messageOf).join(' ')
  }
  const about = `${checklist.place}_${quest.ID}_${state ?? 'note'}`
  const text = questText(quest)
  openDialog(() => import('./ReasonModal.vue'), { ...asked, about, text, comment: formerNote, give })
}

/** Takes a number along that is too far for any other answer. */
export function problemItem(checklist: ShownChecklist, quest: Quest, tooFar?: string): MoreItem {
  const text = lang.t('Problem', 'checklist')
  const question = { headline: text, label: lang.t('Please enter a reason', 'checklist'), required: true }
  return { text, icon: mdiAlertCircleOutline, run: () => explain(checklist, quest, question, 'problem', tooFar) }
}

/** What can be said of an item besides its answer. */
export function questMenu(checklist: ShownChecklist, quest: Quest, tooFar?: string): MoreItem[] {
  const state = () => settled(checklist.answerOf(quest).state)
  const attach = async (source: FileSource) => {
    const added = await keptFiles.choose(source)
    if (!added.length || checklist.give(quest, { state: afterFile(quest, state()), files: added })) return
    // It isn't this item's turn yet, but the photo is taken.
    checklist.give(quest, { state: state(), files: added })
  }

  const skipped = lang.t('Not needed / skipped', 'checklist')
  const note = lang.t('Add note', 'checklist')
  const reason = lang.t('Please enter a reason', 'checklist')
  // Any other answer is taken back by a tap or an empty field. What a tag has proved stays.
  const isTapped = quest.questType === 'status' || (isCheckpoint(quest) && !needsTag(quest))
  const staysAnswered = isTapped && !isOpen(checklist.answerOf(quest))
  const canBeUnderWay = quest.questType === 'quest' || quest.questType === 'measurement'
  return [
    problemItem(checklist, quest, tooFar),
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
    ...(files.hasCamera
      ? [{ text: lang.t('Take Picture', 'attachments'), icon: mdiCameraOutline, run: () => attach('camera') }]
      : []),
    { text: lang.t('Add attachment', 'checklist'), icon: mdiPaperclip, run: () => attach('files') },
  ]
}
