import type {
  SavedListSetting,
  SavedListSettingAnswer,
  SavedListSettings,
  SaveListSettingRequest,
} from '../../api/account/settings.ts'
import type { Answer, Id } from '../../api/common.ts'
import type { FastifyInstance } from 'fastify'
import type { Database } from '../core/data/database.ts'
import { directoryQuorls } from '../core/org/directory.ts'
import { sessionOf } from '../core/org/access.ts'
import { HttpError } from '../core/httpError.ts'
import { idSchema, idOrNull, objectSchema, stringSchema } from '../core/requests/schemas.ts'

/**
 * Maximum number of saved settings per user. It is more than any user needs, and stops scripts that save settings in a
 * loop.
 */
const maxSettings = 500

const saveSetting = objectSchema<SaveListSettingRequest>(
  { module: stringSchema(50, 1), title: stringSchema(200), settings: { type: 'object' }, default: { enum: [0, 1, 2] } },
  { settingID: idOrNull, userID: idOrNull, quorlID: idOrNull },
)

export function listSettingRoutes(app: FastifyInstance) {
  const { db } = app

  app.get('/user/getUserSettings', { config: { staysOpen: true } }, (request): SavedListSettings => {
    const rows = db.all<Omit<SavedListSetting, 'settings'> & { settings: string }>(
      `SELECT ID, userID, quorlID, module, title, settings, isDefault AS "default" FROM listSettings
       WHERE userID = ? ORDER BY isDefault DESC, ID`,
      sessionOf(request).userID,
    )
    const settings = rows.map(row => ({ ...row, settings: JSON.parse(row.settings) }))
    return { success: true, settings: Object.groupBy(settings, row => row.module) as SavedListSettings['settings'] }
  })

  app.post(
    '/user/saveUserSettings',
    { config: { staysOpen: true }, schema: { body: saveSetting }, bodyLimit: 50_000 },
    (request): SavedListSettingAnswer => {
      const { userID } = sessionOf(request)
      if (Number(request.body.userID ?? userID) !== userID)
        throw new HttpError(403, 'You don’t have permission to do this.')
      const quorlID = Number(request.body.quorlID)
      if (quorlID && !directoryQuorls(db, sessionOf(request)).quorlIDs.includes(quorlID)) {
        throw new HttpError(403, 'You don’t have access to this hotel')
      }
      return { success: true, ID: db.transaction(() => save(db, userID, request.body)) }
    },
  )

  app.post(
    '/user/deleteUserSettings',
    { config: { staysOpen: true }, schema: { body: objectSchema<{ settingID: Id }>({ settingID: idSchema }) } },
    (request): Answer => {
      const { userID } = sessionOf(request)
      db.run('DELETE FROM listSettings WHERE ID = ? AND userID = ?', Number(request.body.settingID), userID)
      return { success: true }
    },
  )
}

/** Saves a user's settings for a list, and returns their ID. Each list has at most one default. */
function save(db: Database, userID: number, setting: SaveListSettingRequest): number {
  const { module, title, settings } = setting
  const quorlID = Number(setting.quorlID) || null
  const list = [userID, module, quorlID]
  const ofListSql = 'userID = ? AND module = ? AND quorlID IS ?'

  const previousDefault = db.get<{ ID: number }>(
    `SELECT ID FROM listSettings WHERE ${ofListSql} AND isDefault`,
    ...list,
  )
  let ID: number | undefined
  if (setting.settingID != null) ID = Number(setting.settingID)
  // The value 2 overwrites the previous default instead of adding another one. Only older versions of the app send it.
  else if (setting.default === 2) ID = previousDefault?.ID

  if (setting.default) db.run(`UPDATE listSettings SET isDefault = 0 WHERE ${ofListSql}`, ...list)
  const isDefault = setting.default ? 1 : 0
  if (ID === undefined) {
    const { count } = db.get<{ count: number }>('SELECT count(*) AS count FROM listSettings WHERE userID = ?', userID)!
    if (count >= maxSettings) throw new HttpError(409, 'You have too many saved settings')
    const added = db.run(
      'INSERT INTO listSettings (userID, module, quorlID, title, settings, isDefault) VALUES (?, ?, ?, ?, ?, ?)',
      ...list,
      title,
      JSON.stringify(settings),
      isDefault,
    )
    return Number(added.lastInsertRowid)
  }
  const { changes } = db.run(
    'UPDATE listSettings SET module = ?, quorlID = ?, title = ?, settings = ?, isDefault = ? WHERE ID = ? AND userID = ?',
    module,
    quorlID,
    title,
    JSON.stringify(settings),
    isDefault,
    ID,
    userID,
  )
  if (!changes) throw new HttpError(404, 'This no longer exists.')
  return ID
}
