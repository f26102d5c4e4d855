-- Sentences of inhabitants. Those of a topic are separated by "|", and none is repeated before the others. {0} is
-- the nick of the player addressed, and no inhabitant's sentence is longer than CHAT_MAX_NUM.
Texts.Add('en', {

  -- To a newcomer on the square.
  server_talk_greeting = 'Good evening, {0}! [:(1)]|Look who is here: {0}!|Hello {0}, nice shoes.'
    .. '|There you are, {0}! The band asked for you.|{0}! You are right on the beat.|Make some room, {0} is here!'
    .. '|Evening, {0}. The good part is about to start.|Ah, {0}. Now it is a party.',

  -- Said on the square now and then.
  server_talk_remark = 'Who has the beat today?|There is room in the Dance Hall.'
    .. '|I could watch this sunset forever.|Any tips for the falling notes? [:(12)]'
    .. '|Karaoke, anyone? I only sing a little flat.|One more round, then home.'
    .. '|My feet know songs that my head forgot.|Is that a drum, or my heart? [:(3)]'
    .. '|I came for one song. That was yesterday.|New shoes. Nobody touch my toes.'
    .. '|The carousel is out of tune. I like it.|Hush, this is the good part.'
    .. '|Has anybody seen my other drumstick?|If I miss another note, I will blame the lanterns.'
    .. '|Whoever is humming that tune: please never stop.|I could eat. I could also dance. Dancing wins.'
    .. '|The echo here claps along.|Early for once! By a whole beat.|Three encores, and I still want a fourth.'
    .. '|Does anybody know a shortcut to the chorus?|Somebody left a rhythm lying on the bench.'
    .. '|The swing squeaks in three-four time.|I hum, therefore I am late.'
    .. '|It smells of popcorn and bass tonight.',

  -- Advice from the town itself, between the inhabitants' remarks.
  server_talk_advice = 'Tap a face in the chat to whisper to them or follow them.'
    .. '|A big horn is heard all over the town.|Whispers to somebody who is away wait until they are back.'
    .. '|The claw machine has a free token for you each day.|A harder song pays better, and so does company.'
    .. '|A wish stays in the pool for a day. Anybody can grant it.'
    .. '|Hearts pay for gifts after a round, and grow back by themselves.'
    .. '|The ladder looks for a rival close to your points.'
    .. '|Each new rung of the ladder brings a reward once a season.'
    .. '|A room with a password is only for those who know it.',

  -- Answers: to a first hello, to another one, and so on.
  server_talk_hello = 'Hello {0}! Good to hear from you. [:(1)]|Hey {0}! I hoped somebody would talk to me.'
    .. '|{0}! What a nice surprise.|Hi {0}! Your timing is perfect.|Oh, {0}! You just made my evening.'
    .. '|Hello {0}! I was humming, but I can stop.',
  server_talk_again = 'Still here, {0}. [:(1)]|Hello, hello! It echoes nicely.|All ears, {0}.|Yes, {0}?'
    .. '|I have not moved. Well, my feet have.',
  server_talk_bye = 'Good night, {0}! Hum something on the way.|See you, {0}. I will keep a dance for you.'
    .. '|Bye, {0}! The lanterns stay on.|Until the next song, {0}.|Off you go, {0}. Mind the beat!'
    .. '|Take care, {0}. It gets quieter without you.',
  server_talk_how = 'In tune, thanks. And you, {0}?|Two blisters, one big smile. You?'
    .. '|Warm, fed and slightly out of breath. You?|Humming along. How is your evening, {0}?'
    .. '|Never better, {0}. Ask my feet tomorrow.',
  server_talk_thanks = 'Any time, {0}.|My pleasure, {0}.|It was nothing. Well, nearly nothing.'
    .. '|You are welcome. Twice, if you like.|Do not mention it. Hum it.',
  server_talk_question = 'Ask me again after this song.|Good question, {0}. I only know the chorus.'
    .. '|Hm. What would the drummer say?|I will have to hum on that one.'
    .. '|The short answer, or the one with a chorus?|Let me sleep on it, {0}. For a song or two.'
    .. '|Honestly? I just follow the drums.|That one is above my tempo, {0}.'
    .. '|You do ask things! Let me count to four first.',

  -- Answers that fit whatever a player has said.
  server_talk_any = 'I hear you, {0}.|Go on, I am listening.|I will remember that, {0}.'
    .. '|There is a song about that, I am sure.|And then? I am all ears, {0}.'
    .. '|Now I will think of that all evening.|Oh, {0}!|The drums are loud, but I heard you.'
    .. '|Wait, let me turn the music down. There.|Say no more, {0}. Or do, I like to listen.'
    .. '|I am on your side, {0}.|Here, I saved you a seat, {0}.|Mm-hm. Tell me more, {0}.'
    .. '|That deserves a song, {0}.',
  server_talk_voice = 'It is too loud here to listen. Can you type it? [:(9)]'
    .. '|I only caught the melody, {0}. Type it for me?|Lovely voice! The drums ate the words, though.',

  -- Answers to an invitation.
  server_talk_busy = 'Not just now, {0}. Later?|I am in the middle of something. Later?'
    .. '|My hands are full, {0}. Ask me again soon?|Keep a place for me, {0}. I will come another time.',

  -- Said in a room.
  server_talk_welcome = 'Hello {0}! [:(1)]|Come in, {0}!|Just in time, {0}.|{0}! We kept the floor warm for you.'
    .. '|Find a spot, {0}. The floor is friendly.|Welcome, {0}! Mind the bass, it tickles.',
  server_talk_joins = 'Room for one more? [:(3)]|Ready when you are.|Evening, all!'
    .. '|I followed the music. Is this the place?|Do not mind me, I only came to hum.'
    .. '|I am not late. I am syncopated.',
  server_talk_round = 'Good round! [:(2)]|My feet! Again?|That ending gets me every time. [:(12)]'
    .. '|Who put so many notes in there?|Somebody open a window!|My toes want a word with the drummer.'
    .. '|Once more, and I will know it by heart.|I need a lemonade and a new pair of knees.',

  -- Said to a singer.
  server_talk_song = 'I had goosebumps! [:(2)]|What a voice! Who is next?'
    .. '|That chorus will stay with me all day. [:(12)]|Even the lanterns were listening.'
    .. '|I forgot to breathe. Worth it.|Again, please! From the high note on.'
    .. '|I would queue in the rain for that.|That last note is still in the room.'
    .. '|You had me at the second line.|I know the words now. Most of them. [:(3)]'
    .. '|My popcorn went cold, and I did not notice.|Somebody write that down. All of it.'
    .. '|I clapped so hard that I dropped my lemonade.|Shh, I am still listening.',

  server_talk_idler = "We're starting, {0}! Tap Dance when you are back.",
  server_talk_passed_over = 'The next song, please! Queue yours again, {0}.',

  -- Words that inhabitants understand, in small letters and without punctuation, by their meaning.
  server_heard_bye = 'bye|byebye|goodbye|good night|goodnight|gn|see you|see ya|cya'
    .. '|i have to go|i must go|got to go|gotta go|gtg|ttyl',
  server_heard_how = 'how are you|how are u|how r u|how r you|how are things'
    .. '|hows it going|how is it going|whats up|what is up|sup|hru',
  server_heard_question = 'can you|could you|do you|did you|are you|will you|would you|have you|wanna'
    .. '|who is|who are|what is|whats|what are|what do|what should|where is|where are|where do|how do|how can|how old',
  server_heard_glad = 'nice to see you|good to see you|great to see you|glad to see you'
    .. '|nice to meet you|i see you|can see you',
  server_heard_thanks = 'thanks|thank you|thank u|thankyou|thx|ty|tysm|cheers',
  server_heard_hello = 'hello|hallo|hi|hey|heya|hiya|yo|good evening|good morning|good afternoon|greetings|howdy',
})
