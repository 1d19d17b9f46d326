import type { EntryKind } from '../../entries/entryKind.ts'
import { assetRights, mayReadAssets } from './rights.ts'
import { findAsset } from './rows.ts'

export const assetRef = (ID: number) => ({ kind: 'asset', ID, dayID: 0 })

/** Assets as entries, for attachments and edit conflicts. */
export const assetKind: EntryKind = {
  name: 'asset',
  attachmentBase: 'assetManagement/attachment',
  find(db, ID) {
    const asset = findAsset(db, ID)
    if (!asset) return undefined
    const { quorlID, name, createrID, createTime } = asset
    return {
      ...assetRef(ID),
      itemType: 'asset',
      quorlID,
      title: name,
      createrID,
      createTime,
      mayRead: userID => mayReadAssets(db, userID, quorlID),
      rights(userID) {
        const { edit } = assetRights(db, userID, quorlID)
        return { comment: false, edit, close: false }
      },
      getParticipants: () => [],
    }
  },
}
