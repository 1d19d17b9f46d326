import type { Mark } from '@/ui/marks.ts'
import { unsentMarks } from '@/ui/unsentMarks.ts'
import type { WorkGroup } from '@api/operations/works/records.ts'
import { withWaiting } from './afterStep.ts'
import type { House } from './qvFinishSetup.ts'
import { pageOfWork, toneOf } from './workTexts.ts'

/** How a work stands, in a row. Without a connection one reads what one has done there; the colour waits for the hotel. */
export const workMarks = (work: WorkGroup, house?: House): Mark[] => [
  { text: house?.translateWorkStatusToText(withWaiting(work)) ?? '', tone: toneOf(work) },
  ...unsentMarks(pageOfWork(work.ID)),
]
