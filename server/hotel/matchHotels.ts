import { byName, type Named } from './renamedRows.ts'
import { sameName, type FileSettings } from './hotelFile.ts'

export interface Hotel extends Named {
  kind: string
  hasRooms: 0 | 1
}

/** The hotel that a file belongs to. Without `hotel`, the file opens a new one. */
export interface HotelMatch {
  hotel?: Hotel
  mistake?: string
}

/**
 * Finds the hotel of each file. Hotels can't be removed: so in case of doubt, the file gets a mistake instead. Then no
 * new hotel is opened, and none gets the rooms of another one.
 *
 * | Name in the file           | Hotels without a file              | Result                                       |
 * | -------------------------- | ---------------------------------- | -------------------------------------------- |
 * | known, or "Formerly" is    | any                                | this hotel                                   |
 * | none                       | only this one, and only this file  | this hotel (otherwise a mistake)             |
 * | new                        | none                               | a new hotel                                  |
 * | new                        | one hotel, without rooms           | this hotel; further new files open new ones  |
 * | new, and no other file is  | one, still with the default name   | this hotel, which gets its name now          |
 * | new                        | all other cases                    | a mistake: one of them may have been renamed |
 *
 * Files are undefined if they have mistakes, and not even their name can be read. They may belong to any hotel: until
 * they are corrected, no new name gets an existing hotel. Two files for the same hotel are a mistake, too.
 */
export function matchHotels(files: (FileSettings | undefined)[], hotels: Hotel[], defaultName: string): HotelMatch[] {
  const hotelsByName = byName(hotels)
  const onlyHotel = files.length === 1 && hotels.length === 1 ? hotels[0] : undefined
  const knownHotels = files.map(file => findKnownHotel(file, hotelsByName, onlyHotel))
  // Files with the same target are about the same hotel: an existing one with this ID, or a new one with this name.
  const targets = files.map((file, index) => knownHotels[index]?.ID ?? sameName(file?.name ?? ''))
  const newFiles = files.filter((file, index) => file?.name && !knownHotels[index])
  const unmatchedHotels = hotels.filter(hotel => !knownHotels.includes(hotel))
  const availableHotel = findAvailableHotel(unmatchedHotels, newFiles.length, defaultName)
  const hasUnreadableFile = files.includes(undefined)

  return files.map((file, index) => {
    if (!file) return {}
    const { name, kind } = file
    let hotel = knownHotels[index]
    if (!hotel && file === newFiles[0] && !hasUnreadableFile) hotel = availableHotel
    if (!name && !hotel) return { mistake: 'Which of the hotels is it? Its name belongs into the row "Hotel"' }

    const hasSameTarget = targets.filter(target => target === targets[index]).length > 1
    if (hasSameTarget) return { mistake: `Another file is about "${name}", too` }
    if (kind === 'office' && hotel?.hasRooms) return { mistake: `"${hotel.name}" has rooms, so it is no head office` }
    if (hotel) return { hotel }

    if (availableHotel && hasUnreadableFile) {
      return { mistake: `"${name}" opens as soon as no other file has mistakes` }
    }
    if (availableHotel || !unmatchedHotels.length) return {}
    const names = unmatchedHotels.map(unmatched => `"${unmatched.name}"`).join(', ')
    return {
      mistake: `"${name}" is new. Was it called ${names} before? Then write that into a row "Formerly". Otherwise it opens as soon as the folder that HOTEL_FILE names has a file without mistakes for ${names}, too`,
    }
  })
}

/**
 * Returns the hotel with the current or previous name in the file. A file without a name belongs to `onlyHotel`, which
 * is undefined if there are several hotels or files.
 */
function findKnownHotel(
  file: FileSettings | undefined,
  hotelsByName: Map<string, Hotel>,
  onlyHotel: Hotel | undefined,
): Hotel | undefined {
  if (!file) return undefined
  if (!file.name) return onlyHotel
  return hotelsByName.get(sameName(file.name)) ?? hotelsByName.get(sameName(file.formerly ?? ''))
}

/**
 * Returns the hotel that an unknown name can belong to: it has no rooms yet, or its first file had rooms but no name.
 */
function findAvailableHotel(unmatchedHotels: Hotel[], newFileCount: number, defaultName: string): Hotel | undefined {
  const [hotel, ...otherHotels] = unmatchedHotels
  if (hotel?.kind !== 'hotel' || otherHotels.length) return undefined
  const isStillUnnamed = hotel.name === defaultName && newFileCount === 1
  return !hotel.hasRooms || isStillUnnamed ? hotel : undefined
}
