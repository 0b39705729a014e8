// What a loan's payments of several periods add up to: interest and principal, the
// sums of IPMT and PPMT. Those follow the debt from its first day; here it is seen from
// its last, so that sums stay exact for loans that cost many times what they lend.

type RepaidLoan = {
  rate: number; // for each period; above 0
  periods: number; // need not be whole
  amount: number; // received
  inAdvance: boolean; // each payment is due at the start of its period
};

export type Payments = { interest: number; principal: number };

/** From the period `first` to `last`, counted from 1. Money that is paid is negative. */
export function cumulativePayments(loan: RepaidLoan, first: number, last: number): Payments {
  const { rate, periods, amount, inAdvance } = loan;
  const growth = Math.log1p(rate); // what a period adds to the logarithm of a debt
  const whole = -Math.expm1(-periods * growth);
  const discount = inAdvance ? 1 + rate : 1;
  const sum: Payments = { interest: 0, principal: 0 };
  for (let period = first; period <= last; period++) {
    const left = (periods - period + 1) * growth;
    const interest = (amount * rate * -Math.expm1(-left)) / whole / discount;
    const principal = (amount * rate * Math.exp(-left)) / whole / discount;
    const isBeforeInterest = inAdvance && period === 1; // all of the first payment repays
    sum.interest -= isBeforeInterest ? 0 : interest;
    sum.principal -= isBeforeInterest ? interest + principal : principal;
  }
  return sum;
}
