import type { WorkStatus } from '@api/operations/works/steps.ts'

/** The states that one can look for, by the type of routine. */
export function statesOfRoutine(type: string): WorkStatus[] {
  if (type === 'housekeeping') {
    return ['waiting', 'delay', 'open', 'in_progress', 'inspection_pending', 'rework', 'failed', 'done']
  }
  return type === 'inspection' ? ['waiting', 'open', 'in_progress', 'done'] : ['open', 'in_progress', 'done']
}
