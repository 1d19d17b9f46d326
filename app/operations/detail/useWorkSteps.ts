import { errorText } from '@/core/requests/errors.ts'
import { pendingChanges } from '@/core/offline/pendingChanges.ts'
import { user } from '@/core/session/user.ts'
import { plainText } from '@/core/text.ts'
import { entryErrorOf } from '@/entries/useEntry.ts'
import { lang } from '@/i18n/lang.ts'
import { checklistKey } from '@/tasks/checklists/answers/localAnswers.ts'
import { answerStore } from '@/tasks/checklists/answers/answerStore.ts'
import { answerLookup, countAnswers } from '@/tasks/checklists/answers/shownAnswers.ts'
import { confirmModal } from '@/ui/dialogs/confirmModal.ts'
import { openDialog } from '@/ui/dialogs/dialogs.ts'
import { useBusy } from '@/ui/dialogs/useBusy.ts'
import type { StepAnswer, StepRequest, WorkDetails } from '@api/operations/works/records.ts'
import { isFinished, type WorkStep } from '@api/operations/works/steps.ts'
import { computed, ref, watch } from 'vue'
import { withPendingSteps } from '../applyStep.ts'
import { flavourPath } from '../flavours.ts'
import { workKey, unitName } from '../workTexts.ts'
import { stepText } from './stepTexts.ts'
import { useDoorTag } from './useDoorTag.ts'
import type { ShownWork } from './useWork.ts'
import { checklistsOf } from './workChecklists.ts'

/**
 * Returns functions for the steps of a work, such as starting it. Users take steps with buttons, by answering
 * checklists, or by scanning the tag at the door.
 */
export function useWorkSteps(loadedWork: ShownWork, leave: () => unknown) {
  const { work, config, flavour, answer, isFresh, actions, daysAhead, reload } = loadedWork
  const userID = user.get()?.ID ?? 0

  async function showError(failure: unknown) {
    await confirmModal.showMessage({
      headline: lang.t('Action Failure', 'housekeeping'),
      // Name the room, since the user may be at the next one by now.
      text: lang.labelled(work.value ? unitName(work.value.workUnit) : '', errorText(failure)),
    })
    // If another user was faster, show the current state, or leave the page if the user has no access to the work any
    // more.
    if (entryErrorOf(failure) === 'taken') leave()
    else void reload(true)
  }
  /**
   * `busy` is true while a work step is being sent. The page shows the step as done only after the server has confirmed
   * it, or when it is queued offline.
   */
  const { busy, run } = useBusy(showError)

  /** Earliest time at which the work can be finished, in milliseconds since 1970. 0 if it can be finished now. */
  const readyAt = ref(0)
  function setRemainingTime(seconds = 0) {
    readyAt.value = seconds ? Date.now() + seconds * 1000 : 0
  }
  watch(answer, () => {
    // In a cached response, the remaining time is outdated.
    if (isFresh.value) setRemainingTime(work.value?.timeRemaining)
  })

  const askForTag = useDoorTag(loadedWork, () => send('in_progress'))

  const checklists = computed(() => {
    if (!work.value || !config.value) return []
    return checklistsOf(work.value, {
      flavour,
      userID,
      getLabelByID: config.value.getLabelByID,
      isReadOnly: daysAhead.value > 0,
      showRequirement: actions.value.isLocked ? askForTag : undefined,
    })
  })
  const areChecklistsComplete = () =>
    checklists.value.every(({ api }) => {
      const counts = countAnswers(api.checklist.quests, answerLookup(api, answerStore.value, userID))
      return !counts.open && !counts.process
    })

  /**
   * Sends a step of a work, such as "done". Resolves with `undefined` if the step is queued offline. `target` is the
   * displayed work, or the previous work that the user sends back.
   */
  function requestStep(step: WorkStep, target: WorkDetails, reason = '') {
    const shownWork = work.value!
    const description = [stepText(step, shownWork), plainText(reason)].filter(Boolean).join(' · ')
    const endsWork = step === 'done' || step === 'rework'
    return pendingChanges.addAndWait<StepAnswer>({
      path: 'housekeeping/allocatedWork/status',
      body: createStepRequest(step, target, reason),
      title: lang.labelled(unitName(shownWork.workUnit), description),
      about: workKey(shownWork.ID),
      thing: `unit ${shownWork.workUnit.ID}`,
      isStep: true,
      // Send queued checklist answers before this step.
      after: endsWork ? checklists.value.map(({ api }) => checklistKey(api.apiBase, api.subject)) : [],
      formUrl: `${flavourPath(flavour)}/detail/${shownWork.ID}`,
    })
  }

  /** Sends a step of the displayed work. `seenWork` is the work as the user saw it when tapping. */
  const send = (step: WorkStep, seenWork = work.value!) =>
    run(async () => {
      const response = await requestStep(step, seenWork)
      if (!response) return
      setRemainingTime(response.timeRemaining)
      void reload(true)
    })

  /** Asks for the reason, and sends the previous work back, such as a cleaning that the user has inspected. */
  async function sendPreviousWorkBack() {
    const previousWork = work.value!.previousWork!
    const dialog = openDialog(() => import('./RegressModal.vue'), {
      work: previousWork,
      send: reason => requestStep('rework', previousWork, reason),
    })
    // Reload after the user has cancelled, too: somebody else may have been faster.
    await dialog.result.catch(() => undefined)
    return reload(true)
  }

  const confirmIncomplete = () =>
    confirmModal.ask({
      headline: lang.t('Incomplete checklist', 'tasks'),
      text: lang.t('A checklist is not completed. Some checkpoints will be marked as not done.', 'housekeeping'),
      yes: lang.t('Continue', 'tasks'),
      no: lang.t('Cancel', 'tasks'),
      danger: true,
    })

  /** Takes a step after the user has tapped its button. Asks first if something is missing. */
  async function take(step: WorkStep) {
    if (busy.value || !work.value) return
    if (step === 'in_progress' && actions.value.needsTag) return askForTag()
    if (step === 'rework') return sendPreviousWorkBack()

    // The work may be reloaded while the question is open, but the user has decided on what they saw before.
    const seenWork = work.value
    if (step === 'done' && !areChecklistsComplete()) {
      const isSure = await confirmIncomplete()
      if (!isSure) return
    }
    await send(step, seenWork)
  }

  /**
   * Whether the question is open. Ask only once: a room has several checklists, and two may be completed at the same
   * time.
   */
  let isAsking = false
  /** Called when an answer has started the work, or was the last one of a checklist. */
  async function completed() {
    void reload(true)
    // Don't ask if the user has tapped "Clean" right after the last answer.
    if (isAsking || busy.value || !work.value) return
    if (!areChecklistsComplete() || isFinished(withPendingSteps(work.value).workStatus)) return
    isAsking = true
    const isDone = await confirmModal.ask({
      headline: lang.t('Complete task', 'housekeeping'),
      text: lang.t('This checklist is completed. Should the work be marked as done?', 'housekeeping'),
      yes: lang.t('Yes', 'housekeeping'),
      no: lang.t('No', 'housekeeping'),
    })
    isAsking = false
    if (isDone) await take('done')
  }

  return { busy, showError, take, completed, checklists, readyAt }
}

function createStepRequest(step: WorkStep, work: WorkDetails, reason: string): StepRequest {
  // The server rejects the step if the work has changed since the user saw it.
  const request: StepRequest = { workID: work.ID, status: step, seen: work.workStatus }
  if (step === 'done') request.questCount = work.checklistMeta.questCount
  if (reason) request.result = reason
  return request
}
