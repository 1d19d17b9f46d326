import { makeid } from '@/core/random.ts'
import { ajax } from '@/core/requests/ajax.ts'
import { rowsPerRequest, type AssetImportRequest, type AssetImportRow } from '@api/operations/assetImport.ts'
import type { Answer, Id } from '@api/common.ts'

/**
 * Saves imported assets in batches. After an error, calling `goOn` again retries the failed batch with the same
 * idempotency key.
 */
export function assetSaving(quorlID: Id, rows: AssetImportRow[]) {
  const importKey = makeid()
  let savedCount = 0
  return {
    async goOn() {
      while (savedCount < rows.length) {
        const request: AssetImportRequest = {
          quorlID,
          assetsData: rows.slice(savedCount, savedCount + rowsPerRequest),
        }
        await ajax('assetManagement/save/assets').change<Answer>(request, { key: `${importKey}-${savedCount}` })
        savedCount += rowsPerRequest
      }
    },
  }
}
