import { ajax } from '@/core/requests/ajax.ts'
import { uploads } from '@/entries/uploads/uploads.ts'
import type { Answer, Id } from '@api/common.ts'
import type { MomentAnswer, MomentRecord, SaveMomentRequest } from '@api/moments.ts'

const momentOf = async (asked: PromiseLike<MomentAnswer>) => (await asked).moment

export const moments = {
  read: (momentID: Id) => momentOf(ajax(`moments.json/${momentID}`).get<MomentAnswer>()),
  save: (request: SaveMomentRequest) => momentOf(ajax('moments/save').change<MomentAnswer>(request)),
  delete: (momentID: Id) => ajax(`moments/delete/${momentID}`).change<Answer>({ momentID }),
  observe: (momentID: Id) => momentOf(ajax(`moments/observe/${momentID}`).changeByGet<MomentAnswer>()),
  ignore: (id: Id) => momentOf(ajax('moments/ignore').change<MomentAnswer>({ id })),
  unignore: (id: Id) => momentOf(ajax('moments/unignore').change<MomentAnswer>({ id })),

  uploadsFor: (quorlID: Id, moment?: MomentRecord) =>
    moment
      ? uploads.getApi(
          'moments/attachement',
          { momentID: moment.ID, poolId: moment.attachementPoolID },
          { uploaded: moment.attachements },
        )
      : uploads.getApi('moments/attachement', { quorlID }),
}
