import { quorls } from '@/core/house/quorls.ts'
import { smartTagHost } from '@/core/house/smartTags.ts'
import { ajax } from '@/core/requests/ajax.ts'
import type { Answer, Id } from '@api/common.ts'
import type { NamedObject, SmartTag, TaggedType, TagType } from '@api/tags.ts'

/** What stands on a tag, for any phone to open. */
export const addressOfTag = (code: string) => `https://${smartTagHost()}/${code}`

type Named = Pick<SmartTag, 'ID'>

export const tagRequests = {
  get: (type: TagType, code: string) => ajax('mobileTags/get').postc<SmartTag>({ type, code }),
  setQuorlID: ({ ID, typeName, code }: SmartTag, quorlID: Id) =>
    ajax('mobileTags/setQuorlID').change<SmartTag>({ quorlID, tagID: ID, tagCode: code, tagType: typeName }),
  addMetaObject: ({ ID, quorlID, typeName, code }: SmartTag, objType: TaggedType, objID: Id) =>
    ajax('mobileTags/addMetaObject').change<Answer>({
      quorlID,
      tagID: ID,
      tagCode: code,
      tagType: typeName,
      objType,
      objID,
    }),
  deleteMetaObject: ({ ID }: Named, objType: TaggedType, objID: Id) =>
    ajax('mobileTags/deleteMetaObject').change<Answer>({ tagID: ID, objType, objID }),
  resetTag: ({ ID }: Named) => ajax('mobileTags/resetTag').change<Answer>({ tagID: ID }),
  createEmpty: () => ajax('mobileTags/createEmpty').change<SmartTag>({}),
  async createTag(quorlID: Id): Promise<Pick<SmartTag, 'typeName' | 'code'>> {
    type Made = { tags: Record<string, Pick<SmartTag, 'typeName' | 'code'>[]> }
    const { tags } = await ajax('mobileTags/createTags').change<Made>({ quorlID, createEmpty: 1 })
    return tags[quorlID]!.at(-1)!
  },
}

interface Found extends Answer {
  results?: { ID: Id; quorlID: Id; title?: string; curentVersion?: { title: string } }[]
  assets?: NamedObject[]
}

/** What a tag can be bound to, found by a few words. Articles may come from the head office. */
export async function findObjects(type: 'article' | 'asset', quorlID: Id, words: string): Promise<NamedObject[]> {
  if (type === 'asset') {
    const { assets = [] } = await ajax('assetManagement/assets').post<Found>({ quorlID, name: words })
    return assets.map(({ ID, name }) => ({ ID, name }))
  }
  const query = { q: words, type: 13, sort: 'relevance', listingObj: true }
  const { results = [] } = await ajax('sphinxSearch.json').post<Found>(query)
  return results.map(({ ID, title, curentVersion, quorlID: place }) => ({
    ID,
    name: [curentVersion?.title ?? title, quorls.nameAmongOthers(place)].filter(Boolean).join(' · '),
  }))
}
