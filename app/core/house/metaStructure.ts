import type { MetaTypes } from '@api/account/settings.ts'
import { cachedResource } from '../requests/cachedResource.ts'

/** The fields that entries can carry besides their own, by the id of the type. */
export const metaStructure = cachedResource('meta/getMetaTypes.json', 'meta', (answer: MetaTypes) => answer.types)
