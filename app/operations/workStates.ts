import type { WorkStatus } from '@api/operations/works/steps.ts'

/** Statuses that can be selected as a filter, by the type of routine. */
export function statesOfRoutine(type: string): WorkStatus[] {
  if (type === 'housekeeping') {
    return ['waiting', 'delay', 'open', 'in_progress', 'inspection_pending', 'rework', 'failed', 'done']
  }
  if (type === 'inspection') return ['waiting', 'open', 'in_progress', 'done']
  return ['open', 'in_progress', 'done']
}
