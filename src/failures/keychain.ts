/** On a Mac, the program that asks the keychain is Node: a signature other than that of its last start is a stranger. */
export const keychainQuestion = {
  en: 'macOS asks for it in the name of “node”, and again after each update of Node: choose Always Allow.',
  ko: 'macOS가 ‘node’라는 이름으로 접근 권한을 물어보고, Node를 업데이트하면 다시 물어봐요. ‘항상 허용’을 선택해 주세요.',
};
