import type { WorkDetailAnswer, WorkDetails } from '@api/operations/works/records.ts'
import type { BasicSettings } from '@api/operations/works/settings.ts'
import { expect, test } from 'vitest'
import { availableActions, type WorkActions } from './workActions.ts'

interface Case {
  work?: Partial<WorkDetails>
  answer?: Partial<WorkDetailAnswer>
  settings?: BasicSettings
  daysAhead?: number
  isStartPending?: boolean
}
const hidesStart: BasicSettings = { hideStartCleaningButton: 1 }
const requiresTag: BasicSettings = { forceMobileTagIfAvailable: 1 }

test.each<[string, Case, Partial<WorkActions>]>([
  ['open work', {}, { steps: ['in_progress'], needsTag: false, startsByTag: true, isLocked: false }],
  ['no start button', { settings: hidesStart }, { steps: ['done'], startsByTag: true }],
  [
    'no start button for cleaning, but an inspection',
    { settings: hidesStart, work: { routineType: 'inspection' } },
    { steps: ['in_progress'] },
  ],
  ['work of tomorrow', { daysAhead: 1 }, { steps: [], startsByTag: false }],
  ['work of a colleague', { answer: { canSetWorkStatus: false } }, { steps: ['done'], startsByTag: false }],
  [
    'the tag is required, so the start button stays',
    { settings: { ...hidesStart, ...requiresTag } },
    { steps: ['in_progress'], needsTag: true, startsByTag: true, isLocked: true },
  ],
  [
    'the tag is required, but the room has none',
    { settings: requiresTag, answer: { mobileTags: [] } },
    { needsTag: false, isLocked: false },
  ],
  [
    'the tag was scanned, but the server hasn’t responded yet',
    { settings: requiresTag, isStartPending: true },
    { steps: ['in_progress'], isLocked: false },
  ],
  [
    'the tag was scanned',
    { settings: requiresTag, work: { workStatus: 'in_progress' } },
    { startsByTag: false, isLocked: false },
  ],
  [
    'the tag is required again after a break',
    { settings: requiresTag, work: { workStatus: 'paused' } },
    { needsTag: true, startsByTag: true, isLocked: false },
  ],
])(
  'available actions: %s',
  (_title, { work, answer, settings = {}, daysAhead = 0, isStartPending = false }, actions) => {
    const openWork = { workStatus: 'open', routineType: 'housekeeping', flags: [], workUnit: { roomStatus: '' } }
    const defaultAnswer = { canChangeStatus: true, canSetWorkStatus: true, mobileTags: [{ code: 'door' }] }
    const situation = {
      work: { ...openWork, ...work } as unknown as WorkDetails,
      answer: { ...defaultAnswer, ...answer } as WorkDetailAnswer,
      settings,
      daysAhead,
      isStartPending,
    }
    expect(availableActions(situation)).toMatchObject(actions)
  },
)
