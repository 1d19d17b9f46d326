import type { MetaTypes } from '@api/account/settings.ts'
import { cachedResource } from '../requests/cachedResource.ts'

/** Custom fields of entries, by the ID of the type. */
export const metaStructure = cachedResource('meta/getMetaTypes.json', 'meta', (response: MetaTypes) => response.types)
