/** The low byte of SQLite's own numbers: read-only, full. */
const sqliteCodes = [8, 13]
/** Faults of the disk, as SQLite writes (778), writes through (1034), or makes room beside the database (4874). */
const sqliteFaults = [778, 1034, 4874]
const fileCodes = ['ENOSPC', 'EDQUOT', 'EROFS']

/** Whether something failed because the disk, or the database, takes nothing more. */
export function cannotWrite(error: unknown): boolean {
  const { code = '', errcode = 0 } = error as { code?: string; errcode?: number }
  return fileCodes.includes(code) || sqliteCodes.includes(errcode & 0xff) || sqliteFaults.includes(errcode)
}
