import { quorls, type Directory } from '@/core/org/quorls.ts'
import type { CommentRecord } from '@api/entries/comments.ts'
import { expect, it } from 'vitest'
import { chatAuthor } from './messenger.ts'

quorls.set({ 1: { ID: 1, name: 'Park', users: { 5: { ID: 5, name: 'Ann' } }, groups: {} } } as unknown as Directory)

const chat = {
  hotelName: 'Park',
  hotelPic: 'https://m.example/park.png',
  botUserID: '8',
  facebookHotelUser: 9,
  userName: 'Mr Guest',
  userPicture: '/uploads/guest.jpg',
}

it.each([
  ['the guest', 8, 'Mr Guest', chat.userPicture],
  ["the hotel's page", 9, 'Park, via Facebook Messenger', chat.hotelPic],
  ['a user on behalf of the hotel', 5, 'Ann · Park', chat.hotelPic],
])('names the author of a chat message: %s', (_, createrID, name, image) => {
  expect(chatAuthor({ createrID } as CommentRecord, chat)).toMatchObject({ name, image })
})
