/** The pattern of what Korean puts right behind an address or another name, without a space. */
export const koreanEnding =
  '(?:에서|에게|한테|에|으로|로|은|는|이|가|을|를|의|와|과|도|만|나|랑|까지|부터|마다|처럼|보다|라고|라는|라|다|입니다|이에요|예요|이며|이고|인데){1,4}';
