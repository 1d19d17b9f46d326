import type { Badge } from '@/ui/badges.ts'
import { pendingBadges } from '@/ui/pendingBadges.ts'
import type { WorkGroup } from '@api/operations/works/records.ts'
import { withPendingSteps } from './applyStep.ts'
import type { OperationsConfig } from './qvFinishSetup.ts'
import { workKey, toneOf } from './workTexts.ts'

/**
 * Status badges of a work item in a list. The text includes steps that are queued offline, but the colour only changes
 * when the server has confirmed them.
 */
export const workBadges = (work: WorkGroup, config?: OperationsConfig): Badge[] => [
  { text: config?.translateWorkStatusToText(withPendingSteps(work)) ?? '', tone: toneOf(work) },
  ...pendingBadges(workKey(work.ID)),
]
