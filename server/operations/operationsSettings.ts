import type { Flavour } from '../../api/operations/works/rooms.ts'
import type { BasicSettings, HousekeepingSettings, Routine } from '../../api/operations/works/settings.ts'
import type { Database } from '../core/data/database.ts'
import { textsOf, type Texts } from '../core/texts.ts'

interface RoutineRow {
  ID: number
  type: string
  name: string
  isEnabled: 0 | 1
  stepGroup: string
  followUpID: number | null
}

export const routinesOf = (db: Database, quorlID: number, flavour?: Flavour) =>
  db.all<RoutineRow>(
    `SELECT ID, type, name, isEnabled, stepGroup, followUpID FROM routines
     WHERE quorlID = ? AND flavour = coalesce(?, flavour) ORDER BY ID`,
    quorlID,
    flavour ?? null,
  )

export const routineRecord = ({ ID, type, name, isEnabled, stepGroup, followUpID }: RoutineRow): Routine => ({
  ID,
  type,
  name,
  enabled: String(isEnabled),
  group: stepGroup,
  followUpID: followUpID ?? 0,
})

/** Default settings for housekeeping in a new hotel. */
export const defaultOperationsSettings: BasicSettings = {
  enableWorkTimeButtons: true,
  enableBreakTimeButtons: true,
  showUnassignedInOverview: true,
  enableCommonAreas: true,
}

const routineNames = ({ t }: Texts): Record<string, string> => ({
  maintenance: t('Maintenance', 'housekeeping'),
  inspection: t('Inspection', 'housekeeping'),
  housekeeping: t('Cleaning', 'housekeeping'),
})

/** Returns the default names of the routines by type, in the language of the hotel. */
export function defaultRoutineNames(db: Database, quorlID: number): Record<string, string> {
  const { language } = db.get<{ language: string }>('SELECT language FROM quorls WHERE ID = ?', quorlID)!
  return routineNames(textsOf(language))
}

/** Returns the routines with their default names in the reader's language. Other names stay as the hotel has chosen them. */
export function translatedRoutines(db: Database, quorlID: number, flavour: Flavour | undefined, texts: Texts) {
  const storedNames = defaultRoutineNames(db, quorlID)
  const translatedNames = routineNames(texts)
  return routinesOf(db, quorlID, flavour).map(routine => {
    const hasDefaultName = routine.name === storedNames[routine.type]
    return hasDefaultName ? { ...routine, name: translatedNames[routine.type]! } : routine
  })
}

/**
 * Sets up housekeeping or maintenance in a hotel, with default routines: rooms are cleaned, then inspected; machines
 * are maintained.
 */
function createModule(db: Database, quorlID: number, flavour: Flavour) {
  const names = defaultRoutineNames(db, quorlID)
  const admins = db.get<{ ID: number }>("SELECT ID FROM groups WHERE quorlID = ? AND name = 'Admin'", quorlID)
  const basicSettings: BasicSettings = {}
  if (flavour === 'ppm' && admins) basicSettings.allowEditMeasurements = [`g_${admins.ID}`]
  db.insert('workModules', { quorlID, flavour, settings: JSON.stringify({ basicSettings }) })

  const addRoutine = (type: string, followUpID: number | null = null) =>
    db.insert('routines', { quorlID, flavour, type, name: names[type]!, stepGroup: flavour, followUpID })
  if (flavour === 'ppm') {
    addRoutine('maintenance')
    return
  }
  const inspectionID = addRoutine('inspection')
  addRoutine('housekeeping', inspectionID)
}

/** Returns the settings of housekeeping or maintenance in a hotel. Sets it up if it isn't yet. */
export function settingsOf(db: Database, quorlID: number, flavour: Flavour): HousekeepingSettings {
  const readRow = () =>
    db.get<{ settings: string }>('SELECT settings FROM workModules WHERE quorlID = ? AND flavour = ?', quorlID, flavour)
  let row = readRow()
  if (!row) {
    db.tryToWrite(() => db.transaction(() => createModule(db, quorlID, flavour)))
    row = readRow()
  }
  const settings = JSON.parse(row?.settings ?? '{}') as Partial<HousekeepingSettings>
  return { basicSettings: {}, wording: {}, colorSettings: {}, creditsWording: '', ...settings }
}

export const basicSettingsOf = (db: Database, quorlID: number, flavour: Flavour): BasicSettings =>
  settingsOf(db, quorlID, flavour).basicSettings
