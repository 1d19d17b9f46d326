import { events } from '@/core/events.ts'
import { isNetworkError } from '@/core/requests/errors.ts'
import { pendingChanges } from '@/core/offline/pendingChanges.ts'
import { optimisticUpdateOrThrow } from '@/core/requests/optimisticUpdate.ts'
import { user } from '@/core/session/user.ts'
import { getDateTimeText } from '@/core/time/dateTexts.ts'
import { entryErrorOf, isFinal } from '@/entries/useEntry.ts'
import { lang } from '@/i18n/lang.ts'
import { confirmModal } from '@/ui/dialogs/confirmModal.ts'
import { errorHandler } from '@/ui/dialogs/errorHandler.ts'
import { announceToScreenReader } from '@/ui/layout/screenReader.ts'
import { createLinkedEntry } from '@/ui/inputs/createdEntry.ts'
import type { Id } from '@api/common.ts'
import type { GenericField } from '@api/fields.ts'
import type { StatusActionAnswer, TaskEvent } from '@api/tasks/tasks.ts'
import { computed, getCurrentScope, onScopeDispose, shallowReactive } from 'vue'
import { isIncomplete } from './checklistProgress.ts'
import { answerStore } from './checklists/answers/answerStore.ts'
import { hasUnansweredItems } from './checklists/answers/shownAnswers.ts'
import { getChecklistApi } from './checklists/taskChecklist.ts'
import { editEntry } from './editEntry.ts'
import { isQueuedOffline, statusAction } from './statusAction.ts'
import {
  actionText,
  predictedState,
  needsInput,
  hiddenFieldValues,
  requiredEntryField,
  type TaskButton,
} from './taskActions.ts'
import { kindOf } from './taskKinds.ts'
import { openRecipients } from './taskPeople.ts'
import { doneSince, isPastOccurrence, stateText } from './taskState.ts'
import { taskResultModal } from './taskResultModal.ts'

export const taskKey = ({ taskID, dayID }: Pick<TaskEvent, 'taskID' | 'dayID'>) => `${taskID},${dayID || 0}`

const isCompletion = ({ name }: TaskButton) => name === 'do' || name === 'markDone'

/**
 * Whether the action would close a checklist with open items. Considers unsent answers on this device, and only the
 * recipients for whom the action is. The row of a list has only counts.
 */
function hasOpenItems(entry: TaskEvent, { userID = user.get()?.ID ?? 0 }: TaskButton): boolean {
  const checklist = getChecklistApi(entry)
  if (!checklist) return isIncomplete(entry)
  return hasUnansweredItems(checklist, answerStore.value, userID === 'global' ? undefined : [String(userID)])
}

/** Asks for confirmation before an action that can't simply be undone. Returns true if there is nothing to ask. */
async function confirmAction(entry: TaskEvent, button: TaskButton, leavesItemsOpen: boolean): Promise<boolean> {
  const { action } = button.action
  if (action === 'cancel') return confirmDecline(entry, button)
  if (action === 'reopen' && isPastOccurrence(entry)) {
    const text = lang.list([stateText('done'), getDateTimeText(doneSince(entry))])
    return confirmModal.ask({ headline: entry.title, text, yes: actionText(button, entry.type) })
  }
  const isForAll = action === 'do' && button.userID === 'global'
  const openCount = isForAll ? openRecipients(entry).length : 0
  if (openCount) return confirmDoneForAll(entry, button, { openCount, leavesItemsOpen })
  if (!leavesItemsOpen) return true
  return confirmModal.ask({
    headline: lang.t('Incomplete checklist', 'tasks'),
    text: incompleteText(),
    yes: lang.t('Continue', 'tasks'),
    danger: true,
  })
}

const incompleteText = () =>
  lang.t('The checklist is not completed. Some checkpoints will be marked as not done.', 'tasks')

function confirmDecline(entry: TaskEvent, button: TaskButton): Promise<boolean> {
  const decline = actionText(button, entry.type)
  return confirmModal.ask({
    headline: kindOf(entry.type).tool ? decline : lang.t('Give this back?', 'tasks'),
    text: lang.t('You won’t have to do it anymore. The others still can.', 'tasks'),
    yes: decline,
    no: lang.t('Keep', 'tasks'),
    danger: true,
  })
}

/** Asks before an entry is completed for all recipients. `openCount` is the number of those who haven't done it yet. */
function confirmDoneForAll(
  entry: TaskEvent,
  button: TaskButton,
  { openCount, leavesItemsOpen }: { openCount: number; leavesItemsOpen: boolean },
): Promise<boolean> {
  const doneText = lang.tn(
    'It will count as done for one person who has not done it yet.',
    'It will count as done for %count people who have not done it yet.',
    openCount,
    'tasks',
    { '%count': openCount },
  )
  return confirmModal.ask({
    headline: actionText(button, entry.type),
    text: leavesItemsOpen ? `${doneText} ${incompleteText()}` : doneText,
    yes: actionText(button, entry.type),
    danger: leavesItemsOpen,
  })
}

interface ActionContext {
  /** Replaces the displayed entry. */
  show(entry: TaskEvent): void
  /** Loads the current version, if the displayed one may be outdated. */
  latest?(entry: TaskEvent): Promise<TaskEvent>
  /**
   * Sends what the server needs before an action, such as answers to the checklist. Returns false if that failed, in
   * which case the user has seen a message.
   */
  sendFirst?(): Promise<boolean>
  /** Called if the server has rejected an action. */
  reload(): unknown
  /** Whether `reload` has found that the entry was deleted or is no longer accessible, and the page says so. */
  isGone?(): boolean
  /** Called after an action has succeeded. */
  taken?(): unknown
}

/**
 * Sends status actions, such as accepting or finishing a task. The expected status is shown immediately, and undone
 * with an error message if the server rejects the action. Each entry takes one action at a time.
 */
export function useTaskActions({ show, latest, sendFirst, reload, isGone, taken }: ActionContext) {
  const busy = shallowReactive(new Set<string>())
  /** Reminders that were sent from this page: nobody is reminded twice. */
  const reminded = shallowReactive(new Set<string>())
  const reminderKey = (entry: TaskEvent, userID: Id = 'all') => `${taskKey(entry)} ${userID}`

  /** Sends an action that needs no input. */
  async function send(entry: TaskEvent, button: TaskButton) {
    const shown = computed({ get: () => entry, set: show })
    const change = optimisticUpdateOrThrow(shown, () => statusAction(entry, button, hiddenFieldValues(button)), show)
    try {
      await change({ ...entry, stateString: predictedState(entry, button, user.get()?.ID ?? 0) })
      if (button.name.startsWith('remind')) {
        reminded.add(reminderKey(entry, button.userID))
        announceToScreenReader(lang.t('Reminded', 'tasks'))
      }
      void taken?.()
    } catch (failure) {
      await reportFailure(failure)
    }
  }

  /** Reloads after a failed action, and shows the error, unless the page itself says that the entry is gone. */
  async function reportFailure(failure: unknown) {
    const mayBeGone = isFinal(entryErrorOf(failure))
    if (mayBeGone) await reload()
    else if (!isNetworkError(failure)) void reload()
    if (!isGone?.()) void errorHandler.errorMessage(failure)
  }

  /**
   * Opens the form of another entry, which has to be created first and is sent with the action. The page is reloaded
   * when the user returns.
   */
  function sendWithEntry(entry: TaskEvent, button: TaskButton, { name, meta }: GenericField) {
    const { additionalFields = [] } = hiddenFieldValues(button)
    const requested = { quorlID: entry.quorlID, ...meta, subject: entry }
    return createLinkedEntry(requested, async value => {
      const result = { additionalFields: [{ name, value, meta }, ...additionalFields] }
      await statusAction(entry, button, result).catch(errorHandler.errorMessage)
    })
  }

  // Whether the user has left this page, for example for the form of another entry. When they return, the page is a new
  // instance.
  let isLeft = false
  const unsubscribe = pendingChanges.onResult((_sent, reply) => {
    const { event } = (reply ?? {}) as Partial<StatusActionAnswer>
    if (event) events.emit('itemUpdated', { item: event })
  })
  if (getCurrentScope()) {
    onScopeDispose(() => {
      isLeft = true
      unsubscribe()
    })
  }

  /** Asks for the input that an action needs, and sends it. */
  async function sendWithInput(entry: TaskEvent, button: TaskButton) {
    const changedEntry = await taskResultModal.open(entry, button).catch(() => undefined)
    if (!changedEntry) return
    if (isLeft) {
      // Reload the new instance of the page.
      events.emit('resumeApp', { forced: true })
      return
    }
    show(changedEntry)
    void taken?.()
  }

  /** Takes an action, after the user has confirmed it and given the input that it needs. */
  async function takeAction(shown: TaskEvent, button: TaskButton, isConfirmed: boolean): Promise<void> {
    // Queued actions are sent after the checklist answers anyway.
    if (sendFirst && !isQueuedOffline(button) && !(await sendFirst())) return
    if (button.action.action === 'dispatchWithChanges') return editEntry(shown)

    // Only the current version says whether the checklist is complete. Without a connection, the displayed one has to do.
    const latestEntry = isCompletion(button) ? await latest?.(shown).catch(() => undefined) : undefined
    const entry = latestEntry ?? shown
    const leavesItemsOpen = isCompletion(button) && hasOpenItems(entry, button)
    if (!isConfirmed && !(await confirmAction(entry, button, leavesItemsOpen))) return

    const entryField = requiredEntryField(button)
    if (entryField) await sendWithEntry(entry, button, entryField)
    else if (needsInput(button)) await sendWithInput(entry, button)
    else await send(entry, button)
  }

  /** Takes an action, unless another one for this entry is in progress. `isConfirmed`: the user was already asked. */
  async function act(shown: TaskEvent, button: TaskButton, isConfirmed = false): Promise<void> {
    const key = taskKey(shown)
    if (busy.has(key)) return
    busy.add(key)
    try {
      await takeAction(shown, button, isConfirmed)
    } finally {
      busy.delete(key)
    }
  }

  return {
    act,
    isBusy: (entry: TaskEvent) => busy.has(taskKey(entry)),
    isReminded(entry: TaskEvent, { name, userID }: TaskButton): boolean {
      if (!name.startsWith('remind')) return false
      return reminded.has(reminderKey(entry)) || reminded.has(reminderKey(entry, userID))
    },
  }
}
