import type { WorkGroup } from '../../../api/operations/works/records.ts'
import type { Condition, Flavour } from '../../../api/operations/works/rooms.ts'
import {
  conditionPhrase,
  workStatusPhrase,
  type Phrase,
  type StatedWork,
} from '../../../api/operations/works/statusTexts.ts'
import type { Database } from '../../core/data/database.ts'
import type { Texts } from '../../core/texts.ts'
import { settingsOf, translatedRoutines } from '../operationsSettings.ts'

/** Returns the names of the states and conditions of works, as the hotel defines them, in the reader's language. */
export function wordingOf(db: Database, quorlID: number, flavour: Flavour, texts: Texts) {
  const { t } = texts
  const { wording } = settingsOf(db, quorlID, flavour)
  const routines = translatedRoutines(db, quorlID, flavour, texts)
  const inspects = routines.some(({ type, isEnabled }) => type === 'inspection' && isEnabled)

  function phraseText(phrase?: Phrase): string {
    if (!phrase) return ''
    return phrase.isFixed ? phrase.text : t(phrase.text, 'housekeeping')
  }

  return {
    routines,
    state: (work: StatedWork) => phraseText(workStatusPhrase(work, { wording, inspects })),
    condition: (condition: Condition) => phraseText(conditionPhrase(condition, wording)),
    routine: ({ routineID }: Pick<WorkGroup, 'routineID'>) => routines.find(({ ID }) => ID === routineID)?.name ?? '',
  }
}

/** Formats minutes since midnight as "14:30". */
export function clockText(minutes?: number): string {
  if (minutes === undefined) return ''
  const hours = String(Math.floor(minutes / 60)).padStart(2, '0')
  return `${hours}:${String(minutes % 60).padStart(2, '0')}`
}
