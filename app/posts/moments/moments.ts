import { ajax } from '@/core/requests/ajax.ts'
import { unsentText } from '@/entries/unsent/unsentText.ts'
import { askForEntry } from '@/entries/readAhead.ts'
import { uploads, type UploadOptions } from '@/entries/uploads/uploads.ts'
import type { Answer, Id } from '@api/common.ts'
import type { MomentAnswer, MomentRecord, SaveMomentRequest } from '@api/posts/moments.ts'

const momentOf = async (asked: PromiseLike<MomentAnswer>) => (await asked).moment

export const moments = {
  read: (momentID: Id, background = false) =>
    momentOf(askForEntry<MomentAnswer>(`moments.json/${momentID}`, undefined, background)),
  save: (request: SaveMomentRequest, key: string) =>
    momentOf(ajax('moments/save').change<MomentAnswer>(request, { key })),
  delete: (momentID: Id) => ajax(`moments/delete/${momentID}`).change<Answer>({ momentID }),
  observe: (momentID: Id) => momentOf(ajax(`moments/observe/${momentID}`).changeByGet<MomentAnswer>()),
  ignore: (id: Id) => momentOf(ajax('moments/ignore').change<MomentAnswer>({ id })),
  unignore: (id: Id) => momentOf(ajax('moments/unignore').change<MomentAnswer>({ id })),

  /** `kept` goes on with a session that was left. */
  uploadsFor: (quorlID: Id, moment?: MomentRecord, kept?: UploadOptions) =>
    uploads.getApi(
      'moments/attachement',
      moment ? { momentID: moment.ID, poolId: moment.attachementPoolID } : { quorlID },
      kept ?? { uploaded: moment?.attachements },
    ),
  /** What was written and not shared, or not saved, as this device keeps it. */
  draftOf: (momentID?: Id) => unsentText(momentID ? `moment_edit${momentID}` : 'moment'),
}
