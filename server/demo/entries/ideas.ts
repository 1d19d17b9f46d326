/*
 * Holds the idea posts of the demo as plain data; nothing is stored or computed here beyond
 * building the array. Each post passes through one small helper, which adds the kind and the
 * category, so the literals carry just what differs. People appear by first name and times as
 * hours, so the posts keep the same age whenever the demo is filled.
 */
import type { DemoPost } from './demoPost.ts'

/**
 * Takes the category as its own argument and fixes the kind, and `Omit` makes the compiler reject
 * a literal that sets either of them again. The spread comes last, so a `kind` or `category` that
 * slipped in through a wider variable would win over the values set here.
 */
const idea = (category: string, post: Omit<DemoPost, 'kind' | 'category'>): DemoPost => ({
  kind: 'idea',
  category,
  ...post,
})

/**
 * Ages are written as days times 24 where they are long: `24 * 12` is 288 hours, while 50 and 33
 * stay plain hours. Each `hoursLater` of a comment or decision is smaller than the `hoursAgo` of
 * its post, for example 24 * 15 = 360 against 24 * 26 = 624; a larger number would mean a moment
 * after now. Decisions follow the comments that lead to them, as with the key idea: comment at 22
 * hours, decision at 23. `likes` and the values of `reactions` hold several first names separated
 * by spaces, so a changed name must be changed in these strings too.
 */
export const ideas: DemoPost[] = [
  idea('Team', {
    house: 0,
    by: 'Rosa',
    hoursAgo: 24 * 12,
    title: 'A tray for shoes at the staff entrance',
    text: '<p>When it snows we carry half of the car park into the corridor.</p>',
    decisions: [{ status: 'blue', by: 'Tomás', hoursLater: 26, text: '<p>Karim puts them up on Thursday.</p>' }],
    comments: [
      { by: 'Karim', hoursLater: 4, text: '<p>I have two in the cellar. 👍</p>', reactions: { thanks: 'Rosa' } },
      { by: 'Tomás', hoursLater: 20, text: '<p>Good idea, please put them up.</p>' },
    ],
  }),
  idea('Guests', {
    house: 0,
    by: 'Maya',
    hoursAgo: 50,
    title: 'Umbrellas for guests beside the front door',
    text: '<p>Twenty with our name on them. Most come back, and the others are good advertising.</p><p><img src="umbrellas.jpg" alt="Three umbrellas in the rain" /></p>',
    likes: 'Edith Diego Camille Amara Hazel',
    comments: [
      { by: 'Rosa', hoursLater: 3, text: '<p>And a rack to dry them, please.</p>', reactions: { like: 'Maya Milica' } },
      {
        by: 'Edith',
        hoursLater: 5,
        text: '<p>I hand out my own one every week. It has seen more of the town than I have.</p>',
        reactions: { laugh: 'Maya Diego Yuki' },
      },
    ],
  }),
  idea('Environment', {
    house: 0,
    by: 'Oskar',
    hoursAgo: 24 * 26,
    title: 'Soup of the day for the staff, from what is left',
    text: '<p>We throw away good vegetables each evening. I would cook them for the late shift.</p>',
    likes: 'Marco Samuel Huw Emre Fatou Lan',
    decisions: [
      { status: 'blue', by: 'Marco', hoursLater: 4, text: '<p>Two weeks to try it out.</p>' },
      {
        status: 'green',
        by: 'Marco',
        hoursLater: 24 * 15,
        text: '<p>Soup every evening from nine. Thank you, Oskar!</p>',
      },
    ],
    comments: [
      {
        by: 'Marco',
        hoursLater: 3,
        text: '<p>Try it for two weeks. I pay for the bread.</p>',
        reactions: { love: 'Oskar Joy' },
      },
      {
        by: 'Oskar',
        hoursLater: 24 * 14,
        text: '<p>Eleven soups, nothing thrown away. It stays!</p>',
        reactions: { wow: 'Marco Priya', thanks: 'Samuel Huw' },
      },
    ],
  }),
  idea('Technology', {
    house: 0,
    by: 'Nikos',
    hoursAgo: 24 * 8,
    title: 'One key for all plant rooms',
    text: '<p>I carry 31 keys. Five doors could have the same lock.</p>',
    likes: 'Karim Huw',
    decisions: [
      { status: 'orange', by: 'Amara', hoursLater: 23, text: '<p>In spring, together with the painting.</p>' },
    ],
    comments: [
      {
        by: 'Amara',
        hoursLater: 22,
        text: '<p>Yes, when the doors are painted in spring.</p>',
        reactions: { thanks: 'Nikos' },
      },
    ],
  }),
  idea('Team', {
    house: 0,
    by: 'Milica',
    hoursAgo: 33,
    title: 'Quiet hour in the staff room after lunch',
    text: '<p>No phones, no radio, from two to three. Some of us have been up since four.</p>',
    likes: 'Lan Katarzyna Ionuț Joy',
    comments: [
      {
        by: 'Emre',
        hoursLater: 2,
        text: '<p>I can be quiet. Really.</p>',
        reactions: { laugh: 'Aisling Mateo Milica' },
      },
    ],
  }),
  idea('Environment', {
    house: 2,
    by: 'Ifeoma',
    hoursAgo: 24 * 5,
    title: 'Order soap for both hotels together',
    text: '<p>In large refill bottles it costs a third less, and we save 40,000 small ones a year.</p>',
    likes: 'Stefan Ingrid Nadia',
    comments: [{ by: 'Stefan', hoursLater: 4, text: '<p>I have two offers on my desk. More on Monday.</p>' }],
  }),
]
