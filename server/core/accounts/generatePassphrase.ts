import { randomInt } from 'node:crypto'

const words =
  'amber anchor apple autumn bamboo basket beacon berry birch blanket breeze bridge butter candle canyon castle cedar cherry clover cobalt comet copper coral cotton crystal daisy desert dolphin eagle ember falcon feather fern forest garden ginger glacier granite harbour hazel honey island ivory jasmine jungle kettle lagoon lantern lavender lemon lilac linen lobster maple marble meadow melon mint mirror moss mountain nutmeg oasis olive orange orchard otter oyster paper pebble pepper pillow planet plum pocket prairie quartz rabbit ribbon river rocket saddle saffron sailor sandal shadow silver sparrow summer sunset teapot thunder tiger timber tulip valley velvet violet walnut willow window winter'.split(
    ' ',
  )

/** Three words and a number, such as "olive-harbour-tulip-4821": easy to read out and to type, hard to guess. */
export function generatePassphrase(): string {
  const randomWord = () => words[randomInt(words.length)]
  return [randomWord(), randomWord(), randomWord(), randomInt(1000, 10_000)].join('-')
}
