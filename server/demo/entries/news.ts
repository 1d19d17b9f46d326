/*
 * Holds the news posts of the demo hotels as literals, with no logic of its own. The posts stand
 * in blocks by `house`, and those of house 1 are written in German, including the names of their
 * groups. Within a block they are not sorted by age, so nothing should depend on the position of a
 * post. Authors, voters and readers are linked by first name alone, which means that a renamed
 * person has to be renamed in each string that mentions them.
 */
import type { DemoPost } from './demoPost.ts'

/**
 * Replies count their `hoursLater` from the comment above them: 0.2 below a comment at 1 is 1.2
 * hours after the post. Each such sum must stay below `hoursAgo`, as in 3 + 70 = 73 against 24 *
 * 18 = 432; the post of 5 hours ago leaves the least room. Names are separated by spaces, tags by
 * commas, because a tag such as `car park` contains a space. In the poll one person votes for two
 * evenings, which fits `choice: 2`; `fillPoll` stores votes without checking that limit. Line
 * breaks inside backticks become part of the text.
 */
export const news: DemoPost[] = [
  {
    house: 0,
    by: 'Tomás',
    hoursAgo: 24 * 40,
    title: 'House rules for the staff car park',
    text: '<p>Spaces 1 to 20 belong to our guests. Please use the upper deck, also at night.</p><p>More for everybody:</p><p><img class="datatable" src="/placeholder.php?c|%25title,{Contact}&amp;h|Post,Contact&amp;f|{Meant for}:All staff" /></p>',
    tags: 'car park',
    meta: { 'Meant for': 'All staff', Contact: 'Tomás, extension 100' },
    isClosed: true,
    comments: [{ by: 'Karim', hoursLater: 30, text: '<p>The barrier opens with your badge now.</p>' }],
  },
  {
    house: 0,
    by: 'Tomás',
    hoursAgo: 24 * 9,
    title: 'Fire drill on Thursday at 10:00',
    text: `<p>Everybody takes part. <b>Leave by the nearest stairs</b> and meet at the car park. Please don't use the lifts, and don't go back for your coat.</p>
      <table class="frames"><tr><th>Floor</th><th>Stairs</th><th>Who looks into the rooms</th></tr><tr><td>1 and 2</td><td>North</td><td>Teresa</td></tr><tr><td>3 and 4</td><td>North</td><td>Rosa</td></tr><tr><td>5 and 6</td><td>South</td><td>Katarzyna</td></tr></table>
      <p>Questions: call <a href="tel:+442079460010">020 7946 0010</a>, or read <a href="https://www.example.org/fire-safety">the safety page</a>.</p>`,
    tags: 'safety,training',
    meta: { 'Meant for': 'All staff', Contact: 'Karim, extension 110' },
    files: ['Fire drill.pdf'],
    announced: { imgKey: 'safety', days: 3, teaser: 'Everybody takes part. Leave by the nearest stairs.' },
    comments: [
      {
        by: 'Maya',
        hoursLater: 3,
        text: '<p>Who stays at the front desk?</p>',
        replies: [{ by: 'Tomás', hoursLater: 1, text: '<p>@Maya nobody. Samuel watches the phones from outside.</p>' }],
      },
      {
        by: 'Marco',
        hoursLater: 5,
        text: '<p>We switch off the stoves first, that takes us a minute.</p>',
        replies: [{ by: 'Karim', hoursLater: 1, text: '<p>That is right. I have told the fire brigade.</p>' }],
      },
    ],
  },
  {
    house: 0,
    by: 'Tomás',
    hoursAgo: 28,
    title: 'Our staff party: choose the evening',
    text: '<p>The hotel pays for food and music. <b>Whoever is on duty</b> that evening gets a voucher for the restaurant.</p>',
    poll: {
      title: 'Which evenings suit you?',
      answers: { Thursday: 'Maya Rosa Lan', Friday: 'Marco Karim', Sunday: 'Katarzyna Lan Ionuț Fatou' },
      choice: 2,
      daysLeft: 5,
    },
    likes: 'Marco Fatou',
    announced: { imgKey: 'party', days: 5, teaser: 'Thursday, Friday or Sunday? Say when you have time.' },
  },
  {
    house: 0,
    by: 'Rosa',
    hoursAgo: 50,
    title: 'New trolleys on the third floor',
    text: '<p>They stand by the service lift and carry linen for twelve rooms.</p><p><img src="corridor, third floor.jpg" alt="A new trolley in the corridor" /></p><p>The brake is the <i>red</i> pedal:</p><ol><li>Press it down.</li><li>Check that the trolley stands.</li><li>Only then let go.</li></ol>',
    groups: ['Housekeeping', 'Technical service'],
    likes: 'Lan Katarzyna Ionuț',
    comments: [
      {
        by: 'Lan',
        hoursLater: 1.5,
        text: '<p>So much lighter! Can floor 5 have one, too?</p>',
        reactions: { love: 'Katarzyna Fatou', like: 'Rosa' },
        replies: [{ by: 'Rosa', hoursLater: 0.5, text: '<p>Two more come next month. Floor 5 is first.</p>' }],
      },
      {
        by: 'Karim',
        hoursLater: 2,
        text: '<p>I put oil on the wheels. No more squeaking.</p>',
        reactions: { thanks: 'Rosa Lan', laugh: 'Grace' },
      },
    ],
  },
  {
    house: 0,
    by: 'Maya',
    hoursAgo: 20,
    title: 'The tap in 214 drips again',
    text: '<p>Mrs Aldous stays until Sunday and sleeps lightly. Please don’t give the room to anybody else before Karim has looked at it.</p>',
    tags: 'urgent',
    files: ['tap in 214.jpg'],
    comments: [
      {
        by: 'Karim',
        hoursLater: 1,
        text: '<p>On my way. @Maya is the guest in?</p>',
        reactions: { like: 'Maya Tomás' },
        replies: [
          { by: 'Maya', hoursLater: 0.2, text: '<p>She is at the pool until noon.</p>', files: ['pool.jpg'] },
          {
            by: 'Karim',
            hoursLater: 1.5,
            text: '<p>It is quiet for now. The new seal comes tomorrow. 👍</p>',
            reactions: { thanks: 'Maya', love: 'Tomás', like: 'Grace' },
          },
        ],
      },
      { by: 'Tomás', hoursLater: 4, text: '<p>Thank you both. I sent her a fruit basket.</p>' },
      { by: 'Rosa', hoursLater: 5, text: '<p>The towels below the sink are changed, too.</p>' },
      { by: 'Grace', hoursLater: 6, text: '<p>Should we check the other taps on this floor?</p>' },
      { by: 'Karim', hoursLater: 7, text: '<p>@Grace yes, I put it on my list for next week.</p>' },
    ],
  },
  {
    house: 0,
    by: 'Tomás',
    hoursAgo: 5,
    title: 'Breakfast moves to the winter garden',
    notes: { Maya: 'Tell the early guests at check-in', Rosa: 'Count the small vases' },
    text: '<p>From Monday on, 6:30 to 10:30. The restaurant gets a new floor and opens again in two weeks.</p><p><img src="winter garden.jpg" alt="A breakfast table in the winter garden" /></p><p>There are 64 seats instead of 90. When it is full, please offer a coffee in the lobby, on the house. <a href="#!/user?groupID=1">Ask us</a> whatever guests want to know.</p>',
    files: ['Breakfast, where things stand.pdf'],
    likes: 'Camille Edith Maya',
    comments: [
      {
        by: 'Rosa',
        hoursLater: 1,
        text: '<p>Do the vases go there as well?</p>',
        replies: [
          { by: 'Camille', hoursLater: 0.5, text: '<p>Yes please, one on each table. Hazel brings tulips.</p>' },
        ],
      },
      {
        by: 'Marco',
        hoursLater: 2,
        text: '<p>The egg station stays in the kitchen. Orders by the waiters, please.</p>',
      },
    ],
  },
  {
    house: 0,
    by: 'Amara',
    hoursAgo: 27,
    title: 'Welcome, Leo!',
    text: '<p>Leo Marchetti joins the front desk. He comes from a small mountain hotel, speaks four languages and makes, he says, a very good tiramisu.</p><p>Yuki shows him around this week. Say hello when you pass by.</p>',
    likes: 'Yuki Diego Edith Maya Aisling Rosa',
    comments: [
      {
        by: 'Edith',
        hoursLater: 1,
        text: '<p>Welcome aboard! The good pens are in my drawer.</p>',
        reactions: { laugh: 'Yuki Diego Maya' },
      },
      {
        by: 'Joy',
        hoursLater: 3,
        text: '<p>Tiramisu? We will see about that. 😄</p>',
        reactions: { laugh: 'Marco Oskar', love: 'Edith' },
      },
    ],
  },
  {
    house: 0,
    by: 'Amara',
    hoursAgo: 24 * 5,
    title: 'What our guests said last month',
    notes: { Tomás: 'For the meeting on Monday' },
    text: `<p>312 guests answered. We are better than the month before in four of five points. Thank you!</p>
      <table class="frames"><tr><th>Out of 10</th><th>Last month</th><th>Before</th></tr><tr><td>Friendliness</td><td>9.4</td><td>9.2</td></tr><tr><td>Cleanliness</td><td>9.3</td><td>9.1</td></tr><tr><td>Breakfast</td><td>9.0</td><td>8.7</td></tr><tr><td>Sleep</td><td>8.6</td><td>8.5</td></tr><tr><td>Internet</td><td>7.1</td><td>7.4</td></tr></table>
      <p>“The lady with the white hair found my son’s teddy within ten minutes.” That was Edith.</p>`,
    likes: 'Edith Rosa Marco Teresa Priya',
    comments: [
      {
        by: 'Priya',
        hoursLater: 2,
        text: '<p>The new porridge! I knew it.</p>',
        reactions: { love: 'Marco Joy Camille' },
      },
      {
        by: 'Diego',
        hoursLater: 4,
        text: '<p>Internet: it is always floor 6, on the sea side.</p>',
        replies: [
          {
            by: 'Nikos',
            hoursLater: 18,
            text: '<p>Two new access points are ordered.</p>',
            reactions: { thanks: 'Diego Amara' },
          },
        ],
      },
    ],
  },
  {
    house: 0,
    by: 'Joy',
    hoursAgo: 24 * 7,
    title: 'Cake at three: the kitchen has passed its inspection',
    text: '<p>No remarks at all, not even about the drawer. Lemon and raspberry, in the staff room, as long as there is some.</p><p><img src="cake.jpg" alt="A cake with candles" /></p>',
    likes: 'Rosa Lan Katarzyna Tomás Edith Ionuț Milica',
    comments: [
      {
        by: 'Teresa',
        hoursLater: 4,
        text: '<p>Congratulations, dears! I had two pieces and regret nothing.</p>',
        reactions: { love: 'Rosa Joy Edith Tomás Lan' },
      },
      {
        by: 'Huw',
        hoursLater: 5,
        text: '<p>Is there any left for the late shift?</p>',
        replies: [
          {
            by: 'Joy',
            hoursLater: 0.3,
            text: '<p>Second fridge, behind the butter. Don’t tell Emre.</p>',
            reactions: { laugh: 'Huw Emre' },
          },
        ],
      },
    ],
  },
  {
    house: 0,
    by: 'Marco',
    hoursAgo: 24 * 3,
    title: 'New on the menu, and what is in it',
    text: `<p>From tomorrow evening on. Please know the table by heart, guests with allergies rely on it.</p>
      <table class="frames"><tr><th>Dish</th><th>Nuts</th><th>Milk</th><th>Gluten</th><th>Fish</th></tr><tr><td>Leek soup</td><td>–</td><td>yes</td><td>–</td><td>–</td></tr><tr><td>Cod with fennel</td><td>–</td><td>–</td><td>–</td><td>yes</td></tr><tr><td>Mushroom pie</td><td>–</td><td>yes</td><td>yes</td><td>–</td></tr><tr><td>Plum tart</td><td>yes</td><td>yes</td><td>yes</td><td>–</td></tr></table>`,
    groups: ['Kitchen', 'Restaurant and bar', 'Reception'],
    comments: [
      {
        by: 'Aisling',
        hoursLater: 2,
        text: '<p>Can we make the pie without milk?</p>',
        replies: [
          {
            by: 'Priya',
            hoursLater: 1,
            text: '<p>Yes, tell us before seven and we use oil.</p>',
            reactions: { thanks: 'Aisling Emre' },
          },
        ],
      },
    ],
  },
  {
    house: 0,
    by: 'Edith',
    hoursAgo: 24 * 18,
    title: 'Found in the cellar: our hotel when it was young',
    text: '<p>Huw found this behind the old boiler. The door is still the same, only the car has gone.</p><p><img src="old photo of the hotel.jpg" alt="An old brown photo of the hotel" /></p><p>Does anybody know who could date it?</p>',
    likes: 'Huw Tomás Maya Hazel Amara',
    comments: [
      {
        by: 'Hazel',
        hoursLater: 3,
        text: '<p>My grandmother worked in the kitchen. I show it to her on Sunday.</p>',
        reactions: { wow: 'Edith Maya Huw' },
        replies: [
          {
            by: 'Hazel',
            hoursLater: 70,
            text: '<p>She says: the summer of the long strike. And the cook was called Mr Pettifer.</p>',
            reactions: { love: 'Edith Huw' },
          },
        ],
      },
    ],
  },
  {
    house: 0,
    by: 'Henrik',
    hoursAgo: 24 * 16,
    title: 'We are June in the town’s calendar',
    text: '<p>Hazel’s neighbour took the picture from the pier. There are thirty copies in my office, one for each of you.</p><p><img src="seaview from the pier.jpg" alt="Our hotel behind the harbour, with a small boat" /></p>',
    likes: 'Edith Samuel Milica Aisling Hazel',
    comments: [
      {
        by: 'Samuel',
        hoursLater: 10,
        text: '<p>The light on the second floor is me, I think.</p>',
        reactions: { laugh: 'Maya Edith', love: 'Henrik' },
      },
    ],
  },
  {
    house: 0,
    by: 'Grace',
    hoursAgo: 24 * 14,
    title: 'A new name for the guests’ network',
    text: '<p>It is called <b>Seaview Guests</b> now and needs no password, only the room number and the last name. The old one ends on Friday.</p><p>The cards in the rooms are changed floor by floor.</p>',
    comments: [
      {
        by: 'Milica',
        hoursLater: 26,
        text: '<p>Floors 1 to 3 have the new cards.</p>',
        reactions: { thanks: 'Grace' },
      },
    ],
  },
  {
    house: 1,
    by: 'Maximiliane-Charlotte',
    hoursAgo: 30,
    title: 'Betriebsfest am Freitag',
    notes: { Jonas: 'Minh fragen, ob er bis elf bleibt' },
    text: '<p>Ab 18 Uhr im Garten. Bringt eure Familien mit! Wer einen Salat macht, schreibt es hier darunter.</p><p><img src="Garten am Abend.jpg" alt="Der Garten mit Lampions" /></p>',
    likes: 'Lena Halina Luca Sophie Cem',
    comments: [
      {
        by: 'Grace',
        hoursLater: 2,
        text: '<p>Ich bringe <b>Kartoffelsalat</b> mit.</p>',
        reactions: { like: 'Tomás Lena' },
      },
      {
        by: 'Rania',
        hoursLater: 3,
        text: '<p>Von mir kommt Taboulé, für etwa 20 Leute.</p>',
        reactions: { love: 'Zeynep Sophie Luca' },
      },
      {
        by: 'Fiete',
        hoursLater: 5,
        text: '<p>Ich kümmere mich um den Grill. Wer hat eine Lichterkette übrig?</p>',
        replies: [
          {
            by: 'Minh',
            hoursLater: 1,
            text: '<p>Im Gepäckraum liegen noch drei vom letzten Jahr.</p>',
            reactions: { thanks: 'Fiete' },
          },
        ],
      },
    ],
  },
  {
    house: 1,
    by: 'Bartholomäus',
    hoursAgo: 24 * 4,
    title: 'Neue Bäckerei ab Montag',
    text: '<p>Die Brötchen kommen jetzt um 5:45 Uhr statt um 6:15 Uhr. Bitte die Hintertür um 5:30 Uhr aufschließen.</p><table class="frames"><tr><th>Sorte</th><th>Werktags</th><th>Wochenende</th></tr><tr><td>Weizen</td><td>120</td><td>180</td></tr><tr><td>Roggen</td><td>60</td><td>80</td></tr><tr><td>Glutenfrei</td><td>12</td><td>16</td></tr></table>',
    groups: ['Küche', 'Restaurant', 'Empfang'],
    comments: [
      {
        by: 'Jonas',
        hoursLater: 8,
        text: '<p>Mache ich auf meiner letzten Runde.</p>',
        reactions: { thanks: 'Bartholomäus Luca' },
      },
    ],
  },
  {
    house: 1,
    by: 'Halina',
    hoursAgo: 24 * 11,
    title: 'Die dritte Etage bekommt neue Matratzen',
    text: '<p>Dienstag sind 301 bis 311 an der Reihe, Mittwoch der Rest. Die Zimmer sind an diesen Tagen gesperrt. Die alten Matratzen gehen an das Jugendhaus.</p>',
    likes: 'Olena Zeynep Lena',
    comments: [
      {
        by: 'Beatriz',
        hoursLater: 2,
        text: '<p>Familie Arendt in 305 ist schon umgezogen, nach 210.</p>',
        reactions: { thanks: 'Halina' },
      },
      { by: 'Jürgen', hoursLater: 5, text: '<p>Der Aufzug ist Dienstag von 8 bis 12 Uhr für uns reserviert.</p>' },
    ],
  },
  {
    house: 2,
    by: 'Ingrid',
    hoursAgo: 26,
    title: 'Budget talks begin next week',
    text: '<p>Please send your figures until Friday noon. Margaret has put the sheet into the same folder as last year.</p>',
    groups: ['Finance'],
    comments: [
      {
        by: 'Wei Ling',
        hoursLater: 2,
        text: '<p>Energy has a line of its own now. Ask me if it looks odd.</p>',
        reactions: { thanks: 'Ingrid Anders' },
      },
    ],
  },
  {
    house: 2,
    by: 'Nadia',
    hoursAgo: 24 * 6,
    title: 'Courses for the next three months',
    notes: { Ingrid: 'How many places are left?' },
    text: '<table class="frames"><tr><th>Course</th><th>Where</th><th>Places left</th></tr><tr><td>First aid</td><td>Seaview Hotel</td><td>6</td></tr><tr><td>Erste Hilfe</td><td>Hotel am Park</td><td>9</td></tr><tr><td>Difficult conversations</td><td>Online</td><td>14</td></tr><tr><td>Wine, the basics</td><td>Seaview Hotel</td><td>none</td></tr></table><p>Write to me which one you want. It counts as working time.</p>',
    likes: 'Robin Ifeoma Tomás',
    comments: [
      {
        by: 'Robin',
        hoursLater: 3,
        text: '<p>A second date for the wine, perhaps? I have seven names.</p>',
        replies: [
          {
            by: 'Nadia',
            hoursLater: 20,
            text: '<p>Done. Four weeks later, same place.</p>',
            reactions: { love: 'Robin Stefan' },
          },
        ],
      },
    ],
  },
]
