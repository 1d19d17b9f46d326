import { failureText } from '@/core/requests/refusal.ts'
import { waitingChanges } from '@/core/waiting/waitingChanges.ts'
import { user } from '@/core/session/user.ts'
import { plainText } from '@/core/text.ts'
import { troubleOf } from '@/entries/useEntry.ts'
import { lang } from '@/i18n/lang.ts'
import { placeOf } from '@/tasks/checklists/answers/answerLog.ts'
import { deviceLog } from '@/tasks/checklists/answers/deviceLog.ts'
import { answersFor, countAnswers } from '@/tasks/checklists/answers/shownAnswers.ts'
import { confirmModal } from '@/ui/dialogs/confirmModal.ts'
import { openDialog } from '@/ui/dialogs/dialogs.ts'
import { useBusy } from '@/ui/dialogs/useBusy.ts'
import type { StepAnswer, StepRequest, WorkDetails } from '@api/operations/works/records.ts'
import { isFinished, type WorkStep } from '@api/operations/works/steps.ts'
import { computed, ref, watch } from 'vue'
import { getUrlBaseForBasicSettingsType } from '../flavours.ts'
import { pageOfWork, unitName } from '../workTexts.ts'
import { stepText } from './stepTexts.ts'
import { useDoorTag } from './useDoorTag.ts'
import type { ShownWork } from './useWork.ts'
import { checklistsOf } from './workChecklists.ts'

/** What somebody does with a work: by its buttons, its checklists, and the tag at the door. */
export function useWorkSteps(shown: ShownWork, leave: () => unknown) {
  const { work, house, flavour, answer, isFresh, needsTag, isLocked, daysAhead, status, steps, reload } = shown
  const me = user.get()?.ID ?? 0

  async function tell(failure: unknown) {
    await confirmModal.tell({
      headline: lang.t('Action Failure', 'housekeeping'),
      // She may be at the next door by now.
      text: lang.labelled(work.value ? unitName(work.value.workUnit) : '', failureText(failure)),
    })
    // Somebody else was faster: then it shows what holds now, as far as that is still for her.
    if (troubleOf(failure) === 'taken') leave()
    else void reload(true)
  }
  /** Nothing looks done before the server said so. */
  const { busy, run } = useBusy(tell)

  /** When it may be called done, in milliseconds. */
  const readyAt = ref(0)
  const takesStill = (seconds = 0) => (readyAt.value = seconds ? Date.now() + seconds * 1000 : 0)
  watch(answer, () => isFresh.value && takesStill(work.value?.timeRemaining))

  const askForTag = useDoorTag(shown, () => send('in_progress'))

  const checklists = computed(() =>
    work.value && house.value
      ? checklistsOf(work.value, {
          flavour,
          userID: me,
          getLabelByID: house.value.getLabelByID,
          isReadOnly: daysAhead.value > 0,
          ...(isLocked.value && { needsFirst: askForTag }),
        })
      : [],
  )
  const isComplete = () =>
    checklists.value.every(({ api }) => {
      const counts = countAnswers(api.checklist.quests, answersFor(api, deviceLog.value, me))
      return !counts.open && !counts.process
    })

  /** Gives nothing when it has to wait for a connection. `of` is the work that it is about: hers, or the one before it. */
  function ask(status: WorkStep, of: WorkDetails, result = '') {
    const { ID, workUnit } = work.value!
    const { questCount } = of.checklistMeta
    const body: StepRequest = {
      workID: of.ID,
      status,
      seen: of.workStatus,
      ...(status === 'done' && { questCount }),
      ...(result && { result }),
    }
    const ends = status === 'done' || status === 'rework'
    return waitingChanges.ask<StepAnswer>({
      path: 'housekeeping/allocatedWork/status',
      body,
      title: lang.labelled(
        unitName(workUnit),
        [stepText(status, work.value!), plainText(result)].filter(Boolean).join(' · '),
      ),
      about: pageOfWork(ID),
      thing: `unit ${workUnit.ID}`,
      isStep: true,
      // What was answered before it goes out before it.
      after: ends ? checklists.value.map(({ api }) => placeOf(api.apiBase, api.subject)) : [],
      formUrl: `${getUrlBaseForBasicSettingsType(flavour)}/detail/${ID}`,
    })
  }
  const send = (step: WorkStep, seen = work.value!) =>
    run(async () => {
      const taken = await ask(step, seen)
      if (!taken) return
      takesStill(taken.timeRemaining)
      void reload(true)
    })

  const isWantedUnfinished = () =>
    confirmModal.ask({
      headline: lang.t('Incomplete checklist', 'tasks'),
      text: lang.t('A checklist is not completed. Some checkpoints will be marked as not done.', 'housekeeping'),
      yes: lang.t('Continue', 'tasks'),
      no: lang.t('Cancel', 'tasks'),
      danger: true,
    })

  async function take(step: WorkStep) {
    if (busy.value || !work.value) return
    if (step === 'in_progress' && needsTag.value) return askForTag()
    if (step === 'rework') {
      const sentBack = work.value.previousWork!
      const dialog = openDialog(() => import('./RegressModal.vue'), {
        work: sentBack,
        send: result => ask(step, sentBack, result),
      })
      // Whoever gives it up may have done so because somebody else was faster.
      await dialog.result.catch(() => undefined)
      return reload(true)
    }
    const seen = work.value
    if (step !== 'done' || isComplete() || (await isWantedUnfinished())) await send(step, seen)
  }

  /** A room has several lists, and the last answers of two may arrive together. */
  let isAsking = false
  /** An answer has begun the work, or was the last one. */
  async function completed() {
    void reload(true)
    // Whoever tapped "Clean" behind her last answer has said it already.
    if (isAsking || busy.value || !isComplete() || !work.value || isFinished(status.value ?? 'open')) return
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

  return { busy, tell, take, completed, checklists, readyAt, steps }
}
