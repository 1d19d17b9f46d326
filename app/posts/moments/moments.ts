import { ajax } from '@/core/requests/ajax.ts'
import { unsentText } from '@/entries/unsent/unsentText.ts'
import { requestEntry } from '@/entries/prefetch.ts'
import { uploads, type UploadOptions } from '@/entries/uploads/uploads.ts'
import type { Answer, Id } from '@api/common.ts'
import type { MomentAnswer, MomentRecord, SaveMomentRequest } from '@api/posts/moments.ts'

const momentIn = async (request: PromiseLike<MomentAnswer>) => (await request).moment

export const moments = {
  read: (momentID: Id, background = false) =>
    momentIn(requestEntry<MomentAnswer>(`moments.json/${momentID}`, undefined, background)),
  save: (request: SaveMomentRequest, key: string) =>
    momentIn(ajax('moments/save').change<MomentAnswer>(request, { key })),
  delete: (momentID: Id) => ajax(`moments/delete/${momentID}`).change<Answer>({ momentID }),
  observe: (momentID: Id) => momentIn(ajax(`moments/observe/${momentID}`).changeByGet<MomentAnswer>()),
  ignore: (id: Id) => momentIn(ajax('moments/ignore').change<MomentAnswer>({ id })),
  unignore: (id: Id) => momentIn(ajax('moments/unignore').change<MomentAnswer>({ id })),

  /** Returns the upload session for the files of a moment. `kept` continues a previous one. */
  uploadsFor: (quorlID: Id, moment?: MomentRecord, kept?: UploadOptions) =>
    uploads.getApi(
      'moments/attachement',
      moment ? { momentID: moment.ID, poolId: moment.attachementPoolID } : { quorlID },
      kept ?? { uploaded: moment?.attachements },
    ),
  /** Returns the draft on this device, of a new moment or of changes to an existing one. */
  draftOf: (momentID?: Id) => unsentText(momentID ? `moment_edit${momentID}` : 'moment'),
}
