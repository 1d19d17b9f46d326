import type { EntryKind } from '../../entries/entryKind.ts'
import { workRightsOn } from './openWork.ts'
import { findUnit, findWork } from './rows.ts'
import { presentManagers } from './notify.ts'

/** A work in a room or on a machine as an entry. Its checklists are identified by `dayID`. */
export const workKind: EntryKind = {
  name: 'workGroup',
  alias: 'qvWorkGroup',
  commentBase: 'housekeeping/comments',
  attachmentBase: 'housekeeping/attachement',
  find(db, ID) {
    const work = findWork(db, ID)
    if (!work) return undefined
    const { quorlID, flavour, userID } = work
    return {
      kind: 'workGroup',
      ID,
      dayID: 0,
      quorlID,
      title: findUnit(db, work.unitID)!.name,
      createrID: userID ?? 0,
      createTime: work.since ?? 0,
      itemType: 'qvWorkGroup',
      notificationType: flavour,
      info: { basicSettingsType: flavour },
      mayRead: readerID => workRightsOn(db, work, readerID).read,
      rights(readerID) {
        const { change, manage } = workRightsOn(db, work, readerID)
        return { comment: true, edit: change, close: manage }
      },
      // If nobody is assigned, comments notify the managers.
      getParticipants: () => (userID ? [userID] : presentManagers(db, quorlID, flavour)),
    }
  },
}
