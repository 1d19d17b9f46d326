import { lang } from '@/i18n/lang.ts'
import type { WorkGroup } from '@api/operations/works/records.ts'
import { isAdditional } from '@api/operations/works/statusTexts.ts'
import type { WorkStep } from '@api/operations/works/steps.ts'

type Kind = 'additional' | 'cleaning' | 'inspection' | 'other'

export function kindOfWork(work: Pick<WorkGroup, 'flags' | 'routineType'>): Kind {
  if (isAdditional(work)) return 'additional'
  if (work.routineType === 'inspection') return 'inspection'
  return work.routineType === 'housekeeping' ? 'cleaning' : 'other'
}

/** Steps whose text depends on the kind of work. */
type NamedStep = 'in_progress' | 'done' | 'open' | 'abort'

const textsByKind: Record<Kind, Record<NamedStep, () => string>> = {
  additional: {
    in_progress: () => lang.t('Start task', 'housekeeping'),
    done: () => lang.t('Task completed', 'housekeeping'),
    open: () => lang.t('Reopen task', 'housekeeping'),
    abort: () => lang.t('Abort cleaning', 'housekeeping'),
  },
  inspection: {
    in_progress: () => lang.t('Start inspecting', 'housekeeping'),
    done: () => lang.t('Inspected', 'housekeeping'),
    open: () => lang.t('Not inspected', 'housekeeping'),
    abort: () => lang.t('Abort inspection', 'housekeeping'),
  },
  cleaning: {
    in_progress: () => lang.t('Start cleaning', 'housekeeping'),
    done: () => lang.t('Clean', 'housekeeping'),
    open: () => lang.t('Dirty', 'housekeeping'),
    abort: () => lang.t('Abort cleaning', 'housekeeping'),
  },
  other: {
    in_progress: () => lang.t('Start task', 'housekeeping'),
    done: () => lang.t('Done', 'housekeeping'),
    open: () => lang.t('Open', 'housekeeping'),
    abort: () => lang.t('Abort', 'housekeeping'),
  },
}

const commonTexts: Record<Exclude<WorkStep, NamedStep>, () => string> = {
  paused: () => lang.t('Pause', 'housekeeping'),
  delay: () => lang.t('DND', 'housekeeping'),
  remove_dnd: () => lang.t('Remove DND', 'housekeeping'),
  rework: () => lang.t('Regress', 'housekeeping'),
}

/** Returns the label of a step's button. It depends on the kind of work. */
export function stepText(step: WorkStep, work: Pick<WorkGroup, 'flags' | 'routineType'>): string {
  const texts = { ...commonTexts, ...textsByKind[kindOfWork(work)] }
  return texts[step]()
}

/** Steps that can have the second button, beside the main one, in order of preference. */
const secondarySteps: WorkStep[] = ['rework', 'paused', 'remove_dnd', 'open', 'delay']

/**
 * Distributes the steps: the next step gets the main button, another one the button beside it, and the rest goes into
 * the menu. Finished work has no next step.
 */
export function arrangeSteps(steps: WorkStep[]) {
  const main = steps.find(step => step === 'done' || step === 'in_progress')
  const beside = secondarySteps.find(step => steps.includes(step))
  return { main, beside, others: steps.filter(step => step !== main && step !== beside) }
}
