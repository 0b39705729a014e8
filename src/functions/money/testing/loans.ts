// Loans of 200,000 over one to thirty years, calculated with sixty digits.

type ReferenceLoan = {
  rate: number; // for each month
  periods: number; // months
  payment: number; // at the end of each month
  paymentInAdvance: number; // at the beginning of each month
  interest: number; // in the payment after two thirds of the time
};

export const amount = 200_000;

export const referenceLoans: ReferenceLoan[] = [
  [0.005, 12, -17213.285941416132, -17127.647702901624, -423.95172807379674],
  [0.00025, 24, -8359.399953463173, -8357.310625806722, -18.785160618347845],
  [0.004, 60, -3755.9484020579134, -3740.984464201109, -302.0333784081382],
  [0.015, 120, -3603.703980819934, -3550.447271743777, -1646.476173882218],
  [0.001, 180, -1214.663458792347, -1213.4500087835634, -71.84501604202786],
  [0.003, 240, -1170.2229336940306, -1166.722765397837, -252.11650077748467],
  [0.0001, 360, -565.6433285748278, -565.586769897838, -6.802704787902671],
  [0.0025, 360, -843.2080674589009, -841.1053041984048, -219.86861283674548],
  [0.01, 360, -2057.225193851009, -2036.8566275752562, -1440.0682687268193],
].map(([rate, periods, payment, paymentInAdvance, interest]) => ({
  rate: rate!,
  periods: periods!,
  payment: payment!,
  paymentInAdvance: paymentInAdvance!,
  interest: interest!,
}));
