import { events } from '@/core/events.ts'
import { isOffline } from '@/core/requests/refusal.ts'
import { waitingChanges } from '@/core/waiting/waitingChanges.ts'
import { shownAtOnce } from '@/core/requests/shownAtOnce.ts'
import { user } from '@/core/session/user.ts'
import { getDateTimeText } from '@/core/time/dateTexts.ts'
import { lang } from '@/i18n/lang.ts'
import { confirmModal } from '@/ui/dialogs/confirmModal.ts'
import { errorHandler } from '@/ui/dialogs/errorHandler.ts'
import { say } from '@/ui/frame/said.ts'
import { writeEntry } from '@/ui/inputs/createdEntry.ts'
import type { Id } from '@api/common.ts'
import type { GenericField } from '@api/fields.ts'
import type { StatusActionAnswer, TaskEvent } from '@api/tasks/tasks.ts'
import { computed, getCurrentScope, onScopeDispose, shallowReactive } from 'vue'
import { isIncomplete as countsAreIncomplete } from './checklistProgress.ts'
import { deviceLog } from './checklists/answers/deviceLog.ts'
import { isLeftOpen } from './checklists/answers/shownAnswers.ts'
import { getChecklistApi } from './checklists/taskChecklist.ts'
import { editEntry } from './editEntry.ts'
import { isOnRound, statusAction } from './statusAction.ts'
import { actionText, expectedState, needsInput, silentResult, wantedEntry, type TaskButton } from './taskActions.ts'
import { kindOf } from './taskKinds.ts'
import { openRecipients } from './taskPeople.ts'
import { doneSince, isOfFormerDay, stateText } from './taskState.ts'
import { taskResultModal } from './taskResultModal.ts'

export const taskKey = ({ taskID, dayID }: Pick<TaskEvent, 'taskID' | 'dayID'>) => `${taskID},${dayID || 0}`

const closes = ({ name }: TaskButton) => name === 'do' || name === 'markDone'

/**
 * Whether the action would close a checklist with open items. What this device knows counts, too, by those for whom the
 * action is; a row has only its counts.
 */
function hasOpenItems(entry: TaskEvent, { userID = user.get()?.ID ?? 0 }: TaskButton): boolean {
  const checklist = getChecklistApi(entry)
  if (!checklist) return countsAreIncomplete(entry)
  return isLeftOpen(checklist, deviceLog.value, userID === 'global' ? undefined : [String(userID)])
}

/** What is asked before an action that one can't simply take back; true when there is nothing to ask. */
async function isMeant(entry: TaskEvent, button: TaskButton, isIncomplete: boolean): Promise<boolean> {
  if (button.action.action === 'cancel') {
    const decline = actionText(button, entry.type)
    return confirmModal.ask({
      headline: kindOf(entry.type).tool ? decline : lang.t('Give this back?', 'tasks'),
      text: lang.t('You will no longer have to do it. The others still can.', 'tasks'),
      yes: decline,
      no: lang.t('Keep', 'tasks'),
      danger: true,
    })
  }
  if (button.action.action === 'reopen' && isOfFormerDay(entry)) {
    const text = lang.list([stateText('done'), getDateTimeText(doneSince(entry))])
    return confirmModal.ask({ headline: entry.title, text, yes: actionText(button, entry.type) })
  }
  const others = button.userID === 'global' && button.action.action === 'do' ? openRecipients(entry).length : 0
  if (!others && !isIncomplete) return true
  const incomplete = lang.t('The checklist is not completed. Some checkpoints will be marked as not done.', 'tasks')
  const forAll = lang.tn(
    'It will count as done for one person who has not done it yet.',
    'It will count as done for %count people who have not done it yet.',
    others,
    'tasks',
    { '%count': others },
  )
  return confirmModal.ask({
    headline: others ? actionText(button, entry.type) : lang.t('Incomplete checklist', 'tasks'),
    text: [others ? forAll : '', isIncomplete ? incomplete : ''].filter(Boolean).join(' '),
    yes: others ? actionText(button, entry.type) : lang.t('Continue', 'tasks'),
    danger: isIncomplete,
  })
}

interface Place {
  /** Puts an entry in the place of its former form. */
  show(entry: TaskEvent): void
  /** What the server knows of it by now, where what is shown may be old. */
  latest?(entry: TaskEvent): Promise<TaskEvent>
  /** What has to be sent before an action; false when it couldn't be, of which the person has been told. */
  sendFirst?(): Promise<boolean>
  /** Called when the server knows better. */
  reload(): unknown
  /** Called when an action was taken. */
  taken?(): unknown
}

/**
 * The actions of entries, wherever they are shown. What an action leads to shows at once; a refusal takes it back and
 * says why. While one is on its way, an entry takes no other.
 */
export function useTaskActions({ show, latest, sendFirst, reload, taken }: Place) {
  const busy = shallowReactive(new Set<string>())
  /** Nobody is reminded twice from one screen. */
  const reminded = shallowReactive(new Set<string>())
  const reminder = (entry: TaskEvent, userID: Id = 'all') => `${taskKey(entry)} ${userID}`

  async function send(entry: TaskEvent, button: TaskButton) {
    const shown = computed({ get: () => entry, set: show })
    const change = shownAtOnce(shown, () => statusAction(entry, button, silentResult(button)), show)
    try {
      await change({ ...entry, stateString: expectedState(entry, button, user.get()?.ID ?? 0) })
      if (button.name.startsWith('remind')) {
        reminded.add(reminder(entry, button.userID))
        say(lang.t('Reminded', 'tasks'))
      }
      void taken?.()
    } catch (failure) {
      void errorHandler.errorMessage(failure)
      if (!isOffline(failure)) void reload()
    }
  }

  /** Another entry is written first, and goes along. Its page is read anew on the way back. */
  function sendWithEntry(entry: TaskEvent, button: TaskButton, { name, meta }: GenericField) {
    const { additionalFields = [] } = silentResult(button)
    const wanted = { quorlID: entry.quorlID, ...meta, subject: entry }
    return writeEntry(wanted, async value => {
      const result = { additionalFields: [{ name, value, meta }, ...additionalFields] }
      await statusAction(entry, button, result).catch(errorHandler.errorMessage)
    })
  }

  // Forms of other entries take the place of the screen, which is another one afterwards.
  let isLeft = false
  const forget = waitingChanges.onJudged((_sent, reply) => {
    const { event } = (reply ?? {}) as Partial<StatusActionAnswer>
    if (event) events.emit('itemUpdated', { item: event })
  })
  if (getCurrentScope()) {
    onScopeDispose(() => {
      isLeft = true
      forget()
    })
  }

  /** `isAsked` when the person has just said that she wants it. */
  async function act(shown: TaskEvent, button: TaskButton, isAsked = false): Promise<void> {
    const key = taskKey(shown)
    if (busy.has(key)) return
    busy.add(key)
    try {
      if (sendFirst && !isOnRound(button) && !(await sendFirst())) return
      if (button.action.action === 'dispatchWithChanges') return await editEntry(shown)
      const entry = (closes(button) && (await latest?.(shown).catch(() => undefined))) || shown
      const leavesOpen = closes(button) && hasOpenItems(entry, button)
      if (!isAsked && !(await isMeant(entry, button, leavesOpen))) return
      const post = wantedEntry(button)
      if (post) return await sendWithEntry(entry, button, post)
      if (needsInput(button)) {
        const changed = await taskResultModal.open(entry, button).catch(() => undefined)
        if (!changed) return
        if (isLeft) return void events.emit('resumeApp', { forced: true })
        show(changed)
        void taken?.()
        return
      }
      await send(entry, button)
    } finally {
      busy.delete(key)
    }
  }

  return {
    act,
    isBusy: (entry: TaskEvent) => busy.has(taskKey(entry)),
    isReminded: (entry: TaskEvent, { name, userID }: TaskButton) =>
      name.startsWith('remind') && (reminded.has(reminder(entry)) || reminded.has(reminder(entry, userID))),
  }
}
