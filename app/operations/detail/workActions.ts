import { hasValue } from '@api/common.ts'
import type { WorkDetailAnswer, WorkDetails } from '@api/operations/works/records.ts'
import type { BasicSettings } from '@api/operations/works/settings.ts'
import { availableSteps, isToDo, type StepConditions, type WorkStep } from '@api/operations/works/steps.ts'
import { kindOfWork } from './stepTexts.ts'

/** The actions that are available to the user for a work. */
export interface WorkActions {
  /** In the order of their buttons. */
  steps: WorkStep[]
  /** Whether the user has to scan the room's tag before starting. */
  needsTag: boolean
  /** Whether scanning a tag starts the work. If `needsTag` is true, only the room's own tag does. */
  startsByTag: boolean
  /** Whether the checklists are locked until the user scans the tag. */
  isLocked: boolean
}

export const noActions: WorkActions = { steps: [], needsTag: false, startsByTag: false, isLocked: false }

interface Situation {
  /** The work, including the steps that are still queued on this device. */
  work: WorkDetails
  /** The rest of the server's response, such as the user's rights. */
  answer: Omit<WorkDetailAnswer, 'work'>
  settings: BasicSettings
  /** Days until the date of the work, negative if it has passed. */
  daysAhead: number
  /** Whether the user has started the work, and the server hasn't confirmed that yet. */
  isStartPending: boolean
}

export function availableActions({ work, answer, settings, daysAhead, isStartPending }: Situation): WorkActions {
  const needsTag = answer.mobileTags.length > 0 && hasValue(settings.forceMobileTagIfAvailable)
  const conditions: StepConditions = {
    status: work.workStatus,
    mayChange: answer.canChangeStatus,
    maySet: answer.canSetWorkStatus,
    previous: work.previousWork?.workStatus,
    isOccupied: answer.isPerhapsOccupied,
    isDnd: work.workUnit.roomStatus.split(',').includes('dnd'),
    isOfOtherDay: daysAhead !== 0,
  }
  // If a tag is needed, the start button stays, because it asks the user to scan the tag.
  const hidesStart = !needsTag && hidesStartButton(work, settings)
  return {
    steps: availableSteps({ ...conditions, hidesStart }),
    needsTag,
    // A scan also starts work whose start button is hidden.
    startsByTag: availableSteps({ ...conditions, hidesStart: false }).includes('in_progress'),
    isLocked: needsTag && isToDo(work.workStatus) && !isStartPending,
  }
}

/** Whether the hotel has disabled the start button for this kind of work. */
function hidesStartButton(work: WorkDetails, settings: BasicSettings): boolean {
  const isInspection = kindOfWork(work) === 'inspection'
  return hasValue(isInspection ? settings.hideStartInspectingButton : settings.hideStartCleaningButton)
}
