Attribute VB_Name = "Texts"
' Small helpers as people keep them, without declaring much.
Function ProperCase(s)
    Dim i
    s = LCase(s)
    Mid(s, 1, 1) = UCase(Left(s, 1))
    For i = 2 To Len(s)
        If Mid(s, i - 1, 1) = " " Then Mid(s, i, 1) = UCase(Mid(s, i, 1))
    Next
    ProperCase = s
End Function

Function IsPalindrome(ByVal s As String) As Boolean
    Dim clean As String, i As Integer, c As String
    For i = 1 To Len(s)
        c = LCase$(Mid$(s, i, 1))
        If c Like "[a-z]" Then clean = clean & c
    Next
    IsPalindrome = (clean = StrReverse(clean))
End Function

Function Roman(ByVal n As Integer) As String
    Dim values, signs, i
    values = Array(1000, 900, 500, 400, 100, 90, 50, 40, 10, 9, 5, 4, 1)
    signs = Array("M", "CM", "D", "CD", "C", "XC", "L", "XL", "X", "IX", "V", "IV", "I")
    For i = 0 To 12
        While n >= values(i)
            Roman = Roman & signs(i)
            n = n - values(i)
        Wend
    Next
End Function

Sub Main()
    Debug.Print ProperCase("the QUICK brown fOX")
    Debug.Print IsPalindrome("A man, a plan, a canal: Panama"), IsPalindrome("no")
    Debug.Print Roman(1994), Roman(2024)
    Debug.Print Left$("abc" & Space(5), 5) & "|", String(3, "*"), Trim$("  x "), InStr("needle in hay", "in")
    Debug.Print 1 / 3, 2 ^ 10, 7 \ 2, -7 Mod 3, 1E+20, 0.1 + 0.2, &HFF
    Debug.Print "1" + 1, "1" & 1, True & "", Null & "x", 10 / 4 * 2
End Sub
