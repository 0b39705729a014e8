// What a loan's payments of several periods add up to: interest and principal.

export type RepaidLoan = {
  rate: number; // for each period; above 0
  periods: number; // need not be whole
  amount: number; // received
  inAdvance: boolean; // each payment is due at the start of its period
};

export type Payments = { interest: number; principal: number };

/**
 * The sum of the periods from `first` to `last`, counted from 1. Money that is paid is
 * negative. Each part is a share of the loan, so that nothing is lost by subtracting
 * large numbers and nothing overflows, however long the loan.
 */
export function cumulativePayments(loan: RepaidLoan, first: number, last: number): Payments {
  const { rate, periods, amount, inAdvance } = loan;
  const growth = Math.log1p(rate); // of the logarithm, in one period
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
