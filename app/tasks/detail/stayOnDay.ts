import type { Id } from '@api/common.ts'
import { watch, type Ref } from 'vue'

/**
 * A link without a day leads to the one that is up. From then on the screen asks for that one: once it is done, the next
 * would stand in its place as if nothing had happened. It is named as in addresses: by that the device knows what it holds.
 */
export const stayOnDay = (asked: { dayID?: Id }, entry: Readonly<Ref<{ dayID?: Id } | undefined>>) =>
  watch(entry, shown => (asked.dayID = String(shown?.dayID ?? asked.dayID)))
