/** SQLite's error codes (low byte) for a read-only or full database. */
const sqliteErrors = [8, 13]
/**
 * SQLite's error codes for disk errors while writing (778), syncing (1034), or growing the shared memory file (4874).
 */
const sqliteIoErrors = [778, 1034, 4874]
const fileErrors = ['ENOSPC', 'EDQUOT', 'EROFS']

/** Whether an operation failed because the disk or the database can't be written to. */
export function isWriteError(error: unknown): boolean {
  const { code = '', errcode = 0 } = error as { code?: string; errcode?: number }
  return fileErrors.includes(code) || sqliteErrors.includes(errcode & 0xff) || sqliteIoErrors.includes(errcode)
}
