import { quorls } from '@/core/house/quorls.ts'
import { choice, type FilterField, type Texts } from '@/ui/list/filterFields.ts'
import type { Id } from '@api/common.ts'

interface HotelSettings {
  name: string
  label: string
  /** Those that are open to her, after what stands for none of them. */
  hotels: { value: string; label: string }[]
  /** As it is stored. */
  former?: Id
  /** The field that says which hotel it is until another one is chosen here. */
  likeIn?: string
  /** Whether it is asked for at all. */
  when?: (texts: Texts) => boolean
}

/** Which hotel, where there are several. One that was closed to her since is named, too: it tells why nothing comes. */
export function hotelField({
  name,
  label,
  hotels,
  former = '',
  likeIn = '',
  when = () => true,
}: HotelSettings): FilterField {
  const isKnown = hotels.some(({ value }) => value === String(former))
  const offered = isKnown ? hotels : [...hotels, { value: String(former), label: quorls.getName(former) }]
  function offeredFor(texts: Texts) {
    const like = offered.find(({ value }) => value && value === texts[likeIn])
    if (!like) return offered
    const others = offered.filter(one => one.value && (one !== like || one.value === texts[name]))
    return [{ ...like, value: '' }, ...others]
  }
  return choice({
    name,
    label,
    folded: true,
    options: texts => (offered.length > 2 && when(texts) ? offeredFor(texts) : []),
  })
}
