// How people write the currencies that they use, as a pattern.

/** 12,50 $ US, behind the digits alone: $CA12 is a cell. */
const frenchDollars = String.raw`(?<=\d\s?)\$\s?(?:US|CAN?|AU|NZ|HK|SG)`;

/** Few of those without a sign: "TOP 10" and "ALL 50" would be money, too. And 99¢ isn't 99 dollars. */
const everywhere = String.raw`(?!¢)[A-Z]{0,2}\p{Sc}|${frenchDollars}|kr\.?|Kč|zł|Ft|lei|EUR|USD|GBP|CHF|SEK|NOK|DKK`;

/** Short forms that no platform knows. */
const spoken: Readonly<Record<string, string>> = {
  BDT: String.raw`Tk\.?`,
  CHF: String.raw`S?Fr\.?`,
  CNY: "元",
  CRC: "¢",
  INR: String.raw`Rs\.?`,
  JPY: "円",
  KES: String.raw`KShs?\.?`,
  KRW: "원",
  MAD: "DHS?",
  RSD: String.raw`(?:din|дин)\.?`,
  RUB: String.raw`руб\.?`,
  THB: "บาท",
  TRY: "TL",
  TWD: "元",
  UAH: String.raw`грн\.?`,
  VND: "đ",
  XAF: "F ?CFA",
  XOF: "F ?CFA",
};

/** The codes of all others begin with their country. */
const shared: Readonly<Record<string, string>> = {
  XAF: "CM CF CG GA GQ TD",
  XOF: "BF BJ CI GW ML NE SN TG",
};

/** For someone of this language and country also its own currency. */
export function currencySigns(language: string): string {
  return [everywhere, ...ownCurrencies(language).flatMap((code) => signsOf(code, language))].join(
    "|",
  );
}

/** Whether this is the sign of their own currency, and that has no cents, as the yen. */
export function isWithoutCents(sign: string, language: string): boolean {
  const signs = ownCurrencies(language)
    .filter((code) => moneyIn(language, code).resolvedOptions().maximumFractionDigits === 0)
    .flatMap((code) => signsOf(code, language));
  const pattern = new RegExp(`^(?:${signs.join("|")})$`.normalize("NFKC"), "u"); // there is a wide yen, too
  return signs.length > 0 && pattern.test(sign.normalize("NFKC"));
}

function ownCurrencies(language: string): string[] {
  const region = language && new Intl.Locale(language).maximize().region!;
  return Intl.supportedValuesOf("currency").filter(
    (code) => region && (code.startsWith(region) || shared[code]?.includes(region)),
  );
}

function signsOf(currency: string, language: string): string[] {
  return [currency, signOf(currency, language), spoken[currency] ?? currency];
}

const moneyIn = (language: string, currency: string) =>
  new Intl.NumberFormat(language, { style: "currency", currency });

/** Some are short forms with a point. */
function signOf(currency: string, language: string): string {
  const parts = moneyIn(language, currency).formatToParts(0);
  const sign = parts.find(({ type }) => type === "currency")!.value;
  const plain = sign.replace(/[\s\p{Cf}]|\.$/gu, "").replace(/[$.]/g, String.raw`\$&`);
  return String.raw`${plain}\.?`;
}
