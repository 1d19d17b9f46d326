import { quorls } from '@/core/org/quorls.ts'
import { smartTagHost } from '@/core/org/smartTags.ts'
import { roomLocations } from '@/core/org/trees.ts'
import { ajax } from '@/core/requests/ajax.ts'
import type { Asset, AssetListAnswer } from '@api/operations/assets.ts'
import type { Answer, Id } from '@api/common.ts'
import type { NamedObject, SmartTag, TaggedType, TagType } from '@api/operations/tags.ts'
import { assetConfiguration, assetBadges, assetLocation } from '../assets/assets.ts'

/** Returns the URL that is written on a tag, so that any phone can open it. */
export const addressOfTag = (code: string) => `https://${smartTagHost()}/${code}`

type TagRef = Pick<SmartTag, 'ID'>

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
  deleteMetaObject: ({ ID }: TagRef, objType: TaggedType, objID: Id) =>
    ajax('mobileTags/deleteMetaObject').change<Answer>({ tagID: ID, objType, objID }),
  resetTag: ({ ID }: TagRef) => ajax('mobileTags/resetTag').change<Answer>({ tagID: ID }),
  createEmpty: () => ajax('mobileTags/createEmpty').change<SmartTag>({}),
  async createTag(quorlID: Id): Promise<Pick<SmartTag, 'typeName' | 'code'>> {
    type Made = { tags: Record<string, Pick<SmartTag, 'typeName' | 'code'>[]> }
    const { tags } = await ajax('mobileTags/createTags').change<Made>({ quorlID, createEmpty: 1 })
    return tags[quorlID]!.at(-1)!
  },
}

interface Found extends Answer {
  results?: { ID: Id; quorlID: Id; title?: string; curentVersion?: { title: string } }[]
}

/**
 * Returns the name of an asset with its location and states. The name alone isn't enough: every room has a minibar, and
 * a new asset often has the name of the one that it replaced.
 */
function fullAssetName(asset: Asset): string {
  // Leave out "In use", which applies to most assets.
  const badges = assetBadges(asset).filter(({ tone }) => tone !== 'done')
  const statuses = badges.map(({ text }) => text)
  return [asset.name, assetLocation(asset), ...statuses].filter(Boolean).join(' · ')
}

/** Searches for the handbook articles or assets that a tag can open. Articles may also belong to the head office. */
export const findObjects = (type: 'article' | 'asset', quorlID: Id, words: string): Promise<NamedObject[]> =>
  type === 'asset' ? findAssets(quorlID, words) : findArticles(words)

async function findAssets(quorlID: Id, words: string): Promise<NamedObject[]> {
  const [{ assets }] = await Promise.all([
    ajax('assetManagement/assets').post<AssetListAnswer>({ quorlID, q: words, sort: 'name' }),
    roomLocations.ready(),
    assetConfiguration.ready(),
  ])
  return assets.map(asset => ({ ID: asset.ID, name: fullAssetName(asset) }))
}

async function findArticles(words: string): Promise<NamedObject[]> {
  const query = { q: words, type: 13, sort: 'relevance', listingObj: true }
  const { results = [] } = await ajax('sphinxSearch.json').post<Found>(query)
  return results.map(({ ID, title, curentVersion, quorlID }) => ({
    ID,
    name: [curentVersion?.title ?? title, quorls.nameIfSeveral(quorlID)].filter(Boolean).join(' · '),
  }))
}
