import type { Mark } from '@/ui/marks.ts'
import { unsentMarks } from '@/ui/unsentMarks.ts'
import type { WorkGroup } from '@api/operations/works/records.ts'
import { withWaiting } from './afterStep.ts'
import type { House } from './qvFinishSetup.ts'
import { workKey, toneOf } from './workTexts.ts'

/**
 * Status badges of a work item in a list. The text includes steps that are queued offline, but the colour only changes
 * when the server has confirmed them.
 */
export const workBadges = (work: WorkGroup, house?: House): Mark[] => [
  { text: house?.translateWorkStatusToText(withWaiting(work)) ?? '', tone: toneOf(work) },
  ...unsentMarks(workKey(work.ID)),
]
