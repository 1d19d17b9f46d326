import type { Id } from '@api/common.ts'
import { watch, type Ref } from 'vue'

/**
 * A link without a day opens the current occurrence. From then on, the page requests this one by its ID: otherwise the
 * next occurrence would silently replace it as soon as it is done. The ID is a string as in URLs, because cached
 * responses are found by the JSON of their requests.
 */
export const pinOccurrence = (request: { dayID?: Id }, entry: Readonly<Ref<{ dayID?: Id } | undefined>>) =>
  watch(entry, shown => (request.dayID = String(shown?.dayID ?? request.dayID)))
