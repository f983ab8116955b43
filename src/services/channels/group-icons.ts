/** The small picture of a channel group, chosen by its built-in kind or by the words of its label. */
import { hasHanOrArabic, isPlainWord, searchWordsWithPlus, stripAllMarks } from '../search/text-fold';

export type BuiltinGroupKind = 'all' | 'events' | 'favorites' | 'recently-watched';

const BUILTIN_ICONS: Readonly<Record<BuiltinGroupKind, string>> = {
  all: 'all',
  events: 'ticket',
  favorites: 'star',
  'recently-watched': 'three_oclock',
};

const ADULT_ICON = 'no_one_under_eighteen';

/** For groups that speak of nothing known, such as countries. Drawn, as each font has a play triangle of its own. */
const PLAIN_ICON = 'play';

/**
 * Words of group names in many languages, with the picture they call for. The first row that matches decides:
 * "Kids Sport" is for children.
 */
const GROUP_ICON_KEYWORDS: readonly (readonly [icon: string, keywords: string])[] = [
  [
    'teddy_bear',
    'kid, child, cartoon, toon, infantil, junior, baby, babies, nick, disney channel, disney jr, ' +
      'enfant, kinder, zeichentrick, kika, bambini, cocuk, nino, ninos, dibujos, caricatura, ' +
      'desenho, детск, дети, اطفال, 儿童, 少儿, 卡通, 动画, 动漫',
  ],
  [
    'soccer_ball',
    'sport, spor, deport, esport, futbol, futebol, baloncesto, ciclismo, foot, football, soccer, ' +
      'calcio, fussball, fußball, bundesliga, voetbal, pilka, nba, nfl, nhl, mlb, ufc, boxing, ' +
      'boxe, golf, tennis, tenis, cricket, rugby, racing, motogp, formula, espn, bein, dazn, ' +
      'eurosport, спорт, футбол, رياض, 体育, 运动, 足球, 篮球',
  ],
  ['gaming', 'gaming, gamer, games, game, twitch, videojuego, juego, spiele, العاب, 游戏, 电竞'],
  [
    'newspaper',
    'news, notici, notizie, nachricht, actualit, haber, nieuws, wiadomosc, journal, breaking, ' +
      'cnn, bbc, msnbc, euronews, cnbc, aljazeera, новост, أخبار, al jazeera, sky news, fox news, ' +
      '新闻, 资讯',
  ],
  [
    'musical_note',
    'music, musica, musique, musik, muzyka, muzik, mtv, vevo, hits, radio, song, concert, ' +
      'concierto, konzert, karaoke, музык, موسيق, 音乐',
  ],
  [
    'cooking',
    'cook, food, kitchen, recipe, chef, cocina, gastro, culinar, cuisine, kochen, طبخ, طعام, 美食, ' +
      '烹饪, 料理',
  ],
  ['shopping', 'shop, teleshop, qvc, compra, tienda, einkauf, achat, تسوق, 购物'],
  [
    ADULT_ICON,
    'adult, adulte, xxx, porn, erotic, erotik, взросл, yetiskin, erwachsen, brazzers, playboy, ' +
      'للكبار, بالغ, +18, 18+, 21+, 成人',
  ],
  [
    'world_map',
    'document, docu, dokument, discovery, histor, histoire, geschichte, science, cienc, wissen, ' +
      'nature, natur, tier, animal, planet, travel, viaje, voyage, reise, educa, wild, ocean, ' +
      'наук, документаль, истори, وثائق, nat geo, national geographic, bbc earth, 纪录, 探索, 自然, 历史, ' +
      '科学, 地理',
  ],
  [
    'church',
    'relig, church, gospel, islam, christ, cristian, quran, koran, bible, biblia, spiritual, ' +
      'catholic, catolic, iglesia, igreja, eglise, kirche, kilise, jesus, allah, mosque, mezquita, ' +
      'hindu, buddh, ислам, религ, православ, قرآن, ديني, اسلام, مسيحي, 宗教, 基督, 佛教, 伊斯兰',
  ],
  [
    'clapper_board',
    'movie, film, cinema, cine, pelicula, kino, sinema, vod, افلام, فيلم, кино, фильм, 电影, 影院',
  ],
  [
    'television',
    'series, serie, serial, show, shows, sitcom, episod, dizi, novela, сериал, مسلسل, 电视剧, 连续剧, ' +
      '剧集',
  ],
  [
    'entertainment',
    'entertain, entreten, unterhaltung, divertiss, variety, variedad, general, comedy, comedi, ' +
      'ترفيه, منوعات, 娱乐, 综艺',
  ],
];

interface IconKeyword {
  icon: string;
  text: string;
  /** Plain words match where a word begins; others anywhere, as Chinese and Arabic don't part words alike. */
  atWordStart: boolean;
}

const KEYWORDS: readonly IconKeyword[] = GROUP_ICON_KEYWORDS.flatMap(([icon, keywords]) =>
  keywords.split(', ').map((keyword) => {
    const text = foldGroupIconText(keyword);
    return { icon, text, atWordStart: isPlainWord(text) && !hasHanOrArabic(text) };
  }),
);

const ADULT_KEYWORDS = KEYWORDS.filter(({ icon }) => icon === ADULT_ICON);

/** Trusted markup of the picture. */
export function groupIconMarkup(label: string, kind?: BuiltinGroupKind): string {
  const icon = kind ? BUILTIN_ICONS[kind] : (groupIconFor(label) ?? PLAIN_ICON);
  return `<img class="group-logo" src="group-icons/${icon}.svg" alt="">`;
}

/** The picture's name, or null when the label speaks of nothing known. */
export function groupIconFor(label: string): string | null {
  return findKeyword(label, KEYWORDS)?.icon ?? null;
}

/** Whatever else the label speaks of. */
export function hasAdultWord(label: string): boolean {
  return findKeyword(label, ADULT_KEYWORDS) !== undefined;
}

function findKeyword(label: string, keywords: readonly IconKeyword[]): IconKeyword | undefined {
  const text = foldGroupIconText(label);
  const words = searchWordsWithPlus(text);
  return keywords.find((keyword) =>
    keyword.atWordStart ? words.some((word) => word.startsWith(keyword.text)) : text.includes(keyword.text),
  );
}

/** Without marks, and with the Arabic letters that are often written for each other as one. */
function foldGroupIconText(text: string): string {
  return stripAllMarks(text.normalize('NFD'))
    .replace(/[\u0622\u0623\u0625\u0671]/g, '\u0627')
    .replaceAll('\u0649', '\u064a')
    .replaceAll('\u0629', '\u0647')
    .toLowerCase();
}
