import { makeid } from '@/core/random.ts'
import { ajax } from '@/core/requests/ajax.ts'
import { rowsPerRequest, type AssetImportRequest, type AssetImportRow } from '@api/operations/assetImport.ts'
import type { Answer, Id } from '@api/common.ts'

/**
 * Saves imported assets in batches. After an error, calling `goOn` again retries the failed batch with the same
 * idempotency key.
 */
export function assetSaving(quorlID: Id, rows: AssetImportRow[]) {
  const key = makeid()
  let at = 0
  return {
    async goOn() {
      for (; at < rows.length; at += rowsPerRequest) {
        const request: AssetImportRequest = {
          quorlID,
          assetsData: rows.slice(at, at + rowsPerRequest),
        }
        await ajax('assetManagement/save/assets').change<Answer>(request, { key: `${key}-${at}` })
      }
    },
  }
}
